import { type Answer, type Call, json, Refusal, type Routes, readJson } from './exchange.ts';
import { unknownProcedure } from './procedure-query.ts';

/**
 * What goes wrong: the status to answer with, or
 * - "no-answer": the connection breaks before anything is done;
 * - "lost-answer": everything is done, then the connection breaks;
 * - "slow": the answer comes after `delay` milliseconds;
 * - "not-json": the answer is a page of text with status 200;
 * - "no-procedure": the backend does not know the procedure.
 */
export type FaultKind = number | (typeof named)[number];

const named = ['no-answer', 'lost-answer', 'slow', 'not-json', 'no-procedure'] as const;

export interface Fault {
  fault: FaultKind;
  /** Only requests whose address contains this text are affected, including its query. Without it, all are. */
  at?: string;
  method?: string;
  /** How many requests are affected. Without it, all are. */
  times?: number;
  delay?: number;
  /** The body of the answer, if the fault is a status. */
  body?: object;
}

/** The faults that tests have switched on. */
export class Faults {
  private active: Fault[] = [];

  add(fault: Fault): void {
    this.active.push({ ...fault });
  }

  clear(): void {
    this.active = [];
  }

  /** The fault that affects a request, if there is one. This uses it up once. */
  take(method: string, address: string): Fault | undefined {
    const fault = this.active.find(
      (one) => address.includes(one.at ?? '') && (one.method ?? method) === method && one.times !== 0,
    );
    if (fault?.times !== undefined) fault.times--;
    return fault;
  }
}

/** The answer that a fault puts in place of the real one; undefined when there is none. */
export function faultyAnswer({ fault, body }: Fault, call: Call): Answer | undefined {
  if (typeof fault === 'number') {
    const text = `Switched on for a test (${fault})`;
    return json(body ?? { msg: text, message: text, error: text }, fault);
  }
  if (fault === 'not-json') {
    return {
      status: 200,
      headers: { 'content-type': 'text/html' },
      body: '<p>Something else answers here.</p>',
    };
  }
  if (fault === 'no-procedure') throw unknownProcedure(call.path.split('/').at(-1) ?? '');
  return undefined;
}

/** Lets tests that only speak HTTP switch faults on and off. */
export function faultRoutes(faults: Faults): Routes {
  return {
    'POST /stand-in/faults': (call) => {
      const sent = readJson(call);
      if (!isFault(sent)) throw new Refusal(400, { message: 'Say which fault.' });
      faults.add(sent);
      return { status: 204 };
    },
    'DELETE /stand-in/faults': () => {
      faults.clear();
      return { status: 204 };
    },
  };
}

function isFault(sent: object): sent is Fault {
  return 'fault' in sent && (typeof sent.fault === 'number' || named.some((name) => name === sent.fault));
}
