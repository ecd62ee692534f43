import { TOTP } from 'otpauth';
import type { Message } from '../../backend/local/outbox.ts';
import type { SessionAnswer } from '../../backend/local/sessions.ts';
import type { RunningStandIn } from '../../backend/local/start.ts';

export interface Reply {
  status: number;
  // biome-ignore lint/suspicious/noExplicitAny: tests read answers of every shape.
  body: any;
}

export const password = 'orchard7lane';

/** Somebody who talks to the stand-in over HTTP, signed in or not. */
export class Visitor {
  standIn: Pick<RunningStandIn, 'url' | 'key'>;
  readonly email: string;
  token = '';
  refreshToken = '';
  id = '';

  constructor(standIn: Pick<RunningStandIn, 'url' | 'key'>, email: string) {
    this.standIn = standIn;
    this.email = email;
  }

  /** Signs a new person up with the code from the outbox. */
  static async arrive(standIn: Pick<RunningStandIn, 'url' | 'key'>, email: string): Promise<Visitor> {
    const visitor = new Visitor(standIn, email);
    await visitor.ask('POST', '/auth/v1/signup', { email, password });
    visitor.take(await visitor.verify('signup', await visitor.readCode()));
    return visitor;
  }

  async ask(
    method: string,
    path: string,
    body?: unknown,
    headers: Record<string, string> = {},
  ): Promise<Reply> {
    const response = await fetch(this.standIn.url + path, {
      method,
      headers: {
        apikey: this.standIn.key,
        ...(this.token && { authorization: `Bearer ${this.token}` }),
        'content-type': body instanceof Uint8Array ? 'text/plain' : 'application/json',
        ...headers,
      },
      ...(body !== undefined && {
        body: body instanceof Uint8Array ? (body as BodyInit) : JSON.stringify(body),
      }),
      redirect: 'manual',
    });
    const text = await response.text();
    const isJson = response.headers.get('content-type') === 'application/json';
    return {
      status: response.status,
      body: isJson ? JSON.parse(text) : text || response.headers.get('location'),
    };
  }

  call(procedure: string, body: object = {}): Promise<Reply> {
    return this.ask('POST', `/rest/v1/rpc/${procedure}`, body);
  }

  async readCode(): Promise<string> {
    const { body } = await this.ask('GET', `/outbox.json?to=${encodeURIComponent(this.email)}`);
    return (body as Message[])[0]?.code ?? '';
  }

  verify(type: string, token: string): Promise<Reply> {
    return this.ask('POST', '/auth/v1/verify', { email: this.email, token, type });
  }

  signIn(typed = password): Promise<Reply> {
    return this.ask('POST', '/auth/v1/token?grant_type=password', { email: this.email, password: typed });
  }

  /** Signs in with the Google account of this address. */
  async comeFromGoogle(): Promise<void> {
    const answer = await fetch(`${this.standIn.url}/auth/v1/authorize`, {
      method: 'POST',
      body: new URLSearchParams({ email: this.email, redirect_to: 'http://localhost/' }),
      redirect: 'manual',
    });
    const tokens = new URLSearchParams(new URL(answer.headers.get('location') ?? '').hash.slice(1));
    this.token = tokens.get('access_token') ?? '';
    this.refreshToken = tokens.get('refresh_token') ?? '';
  }

  /** Continues with the session in an answer. */
  take({ status, body }: Reply): void {
    if (status !== 200) throw new Error(`No session: ${JSON.stringify(body)}`);
    const session = body as SessionAnswer;
    this.token = session.access_token;
    this.refreshToken = session.refresh_token;
    this.id = session.user.id;
  }

  /** Turns on the second step, and returns what the authenticator app then knows. */
  async turnOnTwoStep(): Promise<{ factor: string; secret: string }> {
    const { body } = await this.ask('POST', '/auth/v1/factors', {
      factor_type: 'totp',
      friendly_name: `Orvane ${Date.now()}`,
      issuer: 'Orvane',
    });
    const made = { factor: body.id, secret: body.totp.secret };
    this.take(await this.passSecondStep(made.factor, await codeOf(made.secret)));
    await this.call('settle_two_step');
    return made;
  }

  async passSecondStep(factor: string, code: string): Promise<Reply> {
    const challenge = await this.ask('POST', `/auth/v1/factors/${factor}/challenge`, {});
    return this.ask('POST', `/auth/v1/factors/${factor}/verify`, { challenge_id: challenge.body.id, code });
  }
}

const lastCounters = new Map<string, number>();

/**
 * A code of an authenticator app that was not used yet. Each code works only once, but three are valid at any time. So
 * the codes of the moments before and after are used as well.
 */
export async function codeOf(secret: string): Promise<string> {
  const totp = new TOTP({ secret });
  // Counted from a second ahead, so that the oldest code is still valid when it arrives.
  const oldest = totp.counter({ timestamp: Date.now() + 1000 }) - 1;
  const counter = Math.max(oldest, (lastCounters.get(secret) ?? 0) + 1);
  lastCounters.set(secret, counter);
  while (counter > totp.counter() + 1) await new Promise((done) => setTimeout(done, 50));
  return totp.generate({ timestamp: counter * totp.period * 1000 });
}
