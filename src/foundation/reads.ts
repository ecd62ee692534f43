import { matchesTrace, type Trace, traceOf } from './value-trace.ts';

// What is worked out of something, be it a number or a piece of the screen, holds until something changes that it has
// read. What it reads is recorded while it is made: nobody has to list it, so nothing can be left out.

/** Something that can be read, and that changes. */
export interface Source {
  /** Whether it has changed since a moment. */
  changedSince(since: number): boolean;
}

/** Counts the changes that there have been. */
let moment = 0;
let reading: Set<Source> | undefined;

/** Whether what is read now is recorded. */
export function isRecording(): boolean {
  return reading !== undefined;
}

/** Notes that something is read. */
export function noteRead(source: Source): void {
  reading?.add(source);
}

/** The changes of something. Whoever reads it calls `noteRead`, and whoever changes it calls `note`. */
export class Changes implements Source {
  #last = 0;

  note(): void {
    moment += 1;
    this.#last = moment;
  }

  changedSince(since: number): boolean {
    return this.#last > since;
  }
}

/**
 * What all that is drawn goes by without asking for it: what rooms have registered, how times are written, how wide the
 * window is. Whoever changes that notes it here.
 */
export const surroundings = new Changes();

/** A value that screens remember for as long as the application runs. What was drawn from it is drawn anew when it changes. */
export class Remembered<Value> {
  readonly #changes = new Changes();
  #value: Value;

  constructor(first: Value) {
    this.#value = first;
  }

  get value(): Value {
    noteRead(this.#changes);
    return this.#value;
  }

  set value(next: Value) {
    if (next === this.#value) return;
    this.#value = next;
    this.#changes.note();
  }
}

/** What some work has read. */
export class Reads {
  readonly #since: number;
  readonly #sources: readonly Source[];
  #checked: number;
  #hold = true;

  private constructor(since: number, sources: readonly Source[]) {
    this.#since = since;
    this.#checked = since;
    this.#sources = sources;
  }

  /** Does some work and gives its result with what it has read; what goes on around it has not read that. */
  static of<Result>(work: () => Result): { result: Result; reads: Reads } {
    const outer = reading;
    const since = moment;
    const sources = new Set<Source>();
    reading = sources;
    try {
      const result = work();
      return { result, reads: new Reads(since, [...sources]) };
    } finally {
      reading = outer;
    }
  }

  /** Whether nothing of it has changed. */
  get hold(): boolean {
    if (this.#hold && this.#checked !== moment) {
      this.#hold = !this.#sources.some((source) => source.changedSince(this.#since));
      this.#checked = moment;
    }
    return this.#hold;
  }

  /** Notes all of it as read by what goes on around. */
  noteAll(): void {
    if (reading) for (const source of this.#sources) reading.add(source);
  }
}

class Answer<Value> implements Source {
  value: Value;
  readonly #ask: () => Value;
  #reads: Reads;
  #trace: Trace;
  #changed = 0;

  constructor(ask: () => Value) {
    this.#ask = ask;
    const { result, reads } = Reads.of(ask);
    this.value = result;
    this.#reads = reads;
    this.#trace = traceOf(result);
  }

  changedSince(since: number): boolean {
    if (!this.#reads.hold) {
      const { result, reads } = Reads.of(this.#ask);
      this.value = result;
      this.#reads = reads;
      if (!matchesTrace(result, this.#trace)) {
        this.#trace = traceOf(result);
        moment += 1;
        this.#changed = moment;
      }
    }
    return this.#changed > since;
  }
}

/**
 * Gives the answer to a question, plain data, and has whoever asks depend on that alone: what the question reads may
 * change as long as its answer stays the same.
 */
export function answer<Value>(ask: () => Value): Value {
  if (!reading) return ask();
  const source = new Answer(ask);
  reading.add(source);
  return source.value;
}
