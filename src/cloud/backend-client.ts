import type { IsoTime } from '#foundation/basic-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { storableJson, storableText } from '#plan/sync/storable-json.ts';
import { type AuthAnswer, type Session, sessionFromAuth } from './account/session.ts';
import { SupabaseError } from './backend-error.ts';
import type { BackendSettings } from './backend-settings.ts';

type Fields = Record<string, unknown>;

interface Request {
  method?: string;
  headers?: Record<string, string>;
  /** The JSON text to send. */
  body?: string | undefined;
  /** Whether the request may outlive the page. */
  keepalive?: boolean;
  /** After how many milliseconds without an answer the request has failed. */
  patienceMs?: number;
}

interface Answer {
  ok: boolean;
  status: number;
  text: string;
}

/**
 * The limit for all requests together that are to outlive the page and have no answer yet, in bytes. Browsers refuse
 * what is beyond it.
 */
const keepaliveLimit = 60_000;
let outliving = 0;

/** Whether the page is being closed, or left for another one. */
let isLeaving = false;
globalThis.addEventListener?.('pagehide', () => (isLeaving = true), true);
globalThis.addEventListener?.('pageshow', () => (isLeaving = false), true);

const authMessages = ['msg', 'error_description', 'message'];
const tableMessages = ['message', 'hint', 'error'];

/**
 * The time of each device's last write that this plan is based on. A device that got no answer to a write can tell from
 * this whether the write arrived, even if others have changed the plan since.
 */
export type PlanWrites = Readonly<Record<string, IsoTime>>;

/** The field of the stored plan that contains these times. */
const writesKey = 'deviceWrites';

/** The plan as it is stored in the backend. */
export interface PlanRow {
  writes: PlanWrites;
  rev: number;
  updatedAt: string;
  device: string;
  doc: PlanDocument;
}

/** The time and device of the last write. */
export interface LastWrite {
  rev: number;
  device: string | null;
  updatedAt: string;
}

/** A write of the whole plan. */
export interface PlanWrite {
  writes: PlanWrites;
  /** The plan as JSON. */
  text: string;
  /**
   * The revision that the write is based on. It is only accepted if this is still the current one. Null if there must
   * be no plan yet.
   */
  base: number | null;
  rev: number;
  device: string;
  at: IsoTime;
  keepalive?: boolean;
}

/** An authenticator app for the second step of signing in. */
export interface TotpFactor {
  id: string;
  verified: boolean;
}

/** The data for adding the account to an authenticator app. */
export interface NewTotpFactor {
  id: string;
  /** The address of the QR code. */
  qr: string;
  secret: string;
}

/**
 * A request that has no answer after this long has failed, because others wait for it. It is enough for a large plan on
 * a slow line.
 */
const longestRequestMs = 180_000;
/**
 * The same for renewing a session, for which everything else waits. After a computer has slept, a connection can be
 * dead without the browser knowing it.
 */
const longestRenewalMs = 15_000;

/** Sends requests to the hosted backend. It has no session of its own, so callers pass one. */
export class BackendClient {
  readonly settings: BackendSettings;
  /**
   * The session from a code that was accepted while the new password wasn't. Codes can only be used once, so this
   * session is used when the person tries again.
   */
  #taken: { name: string; session: Session } | undefined;

  constructor(settings: BackendSettings) {
    this.settings = settings;
  }

  async #send(path: string, request: Request = {}): Promise<Answer> {
    const { headers, body, keepalive, patienceMs = longestRequestMs, ...rest } = request;
    const size = keepalive ? new TextEncoder().encode(body).length : 0;
    const outlives = keepalive === true && outliving + size < keepaliveLimit;
    if (outlives) outliving += size;
    try {
      const response = await fetch(this.settings.url + path, {
        ...rest,
        keepalive: outlives,
        headers: { apikey: this.settings.anonKey, ...headers },
        signal: AbortSignal.timeout(patienceMs),
        ...(body !== undefined && { body }),
      });
      // Read here, because the connection can also break during the answer.
      const text = await response.text();
      // A wifi that wants a sign-in first answers every request with its own page.
      if (response.ok && /^\s*</.test(text)) throw new Error('network unreachable');
      return { ok: response.ok, status: response.status, text };
    } catch (error) {
      throw new SupabaseError((error instanceof Error && error.message) || 'network unreachable', 0);
    } finally {
      if (outlives) outliving -= size;
    }
  }

  /** Sends a request without a session. */
  async #auth(path: string, fields: object, patienceMs = longestRequestMs): Promise<AuthAnswer> {
    const headers = { 'content-type': 'application/json' };
    const body = JSON.stringify(fields);
    const answer = await this.#send(`/auth/v1/${path}`, { method: 'POST', headers, body, patienceMs });
    if (!answer.ok) throw failure(answer, authMessages, 'sign-in failed', true);
    return fieldsOf(answer);
  }

  /** Sends a request with an access token. */
  async #authed(
    accessToken: string,
    method: string,
    path: string,
    {
      body,
      failed = 'request failed',
      keepalive = false,
    }: { body?: object; failed?: string; keepalive?: boolean } = {},
  ): Promise<Fields> {
    const headers = {
      authorization: `Bearer ${accessToken}`,
      ...(body && { 'content-type': 'application/json' }),
    };
    const request = { method, headers, body: body && JSON.stringify(body), keepalive };
    const answer = await this.#send(path, request);
    if (!answer.ok) throw failure(answer, authMessages, failed, true);
    return fieldsOf(answer);
  }

  /** Sends a sign-in code by e-mail. This also works for people without an account. */
  async sendCode(email: string): Promise<void> {
    await this.#auth('otp', { email, create_user: true });
  }

  async verifyCode(email: string, code: string): Promise<Session> {
    return sessionFromAuth(await this.#auth('verify', { email, token: code, type: 'email' }));
  }

  /** Whether people can sign in by e-mail. True unless the backend says otherwise. */
  async emailEnabled(): Promise<boolean> {
    return (await this.#waysToSignIn()).email !== false;
  }

  /** Whether people can sign in with Google. True unless the backend says otherwise. */
  async googleEnabled(): Promise<boolean> {
    return (await this.#waysToSignIn()).google !== false;
  }

  async #waysToSignIn(): Promise<Fields> {
    const answer = await this.#send('/auth/v1/settings');
    const { external } = fieldsOf(answer) as { external?: Fields };
    return (answer.ok && external) || {};
  }

  async signUp(email: string, password: string): Promise<void> {
    await this.#auth('signup', { email, password });
  }

  /** Confirms a new account with a code from an e-mail, and signs in. */
  async confirmSignUp(email: string, code: string, password: string): Promise<Session> {
    // Somebody else may have signed up with this address before. The account would then have their password.
    return this.#enterByCode({ email, token: code, type: 'signup' }, password);
  }

  /** Signs in with a code from an e-mail, and makes sure that the account has this password. */
  async #enterByCode(code: Fields, password: string): Promise<Session> {
    const name = JSON.stringify(code);
    if (this.#taken?.name !== name) {
      this.#taken = { name, session: sessionFromAuth(await this.#auth('verify', code)) };
    }
    const { session } = this.#taken;
    const isChanged = await this.changePassword(session.accessToken, password).then(
      () => true,
      (error) => {
        if (!(error instanceof SupabaseError) || error.code !== 'same_password') throw error;
        return false;
      },
    );
    this.#taken = undefined;
    // Marks the token as expired, so that it is renewed after the password change before it is used.
    return isChanged ? { ...session, expiresAt: 0 } : session;
  }

  async resendSignUp(email: string): Promise<void> {
    await this.#auth('resend', { email, type: 'signup' });
  }

  async signInWithPassword(email: string, password: string): Promise<Session> {
    return sessionFromAuth(await this.#auth('token?grant_type=password', { email, password }));
  }

  async sendPasswordCode(email: string): Promise<void> {
    await this.#auth('recover', { email });
  }

  /** Sets a new password with a code from an e-mail, and signs in. */
  async resetPassword(email: string, code: string, password: string): Promise<Session> {
    return this.#enterByCode({ email, token: code, type: 'recovery' }, password);
  }

  /**
   * Changes the password. `nonce` is the code with which the person confirms their identity, if the backend requires
   * it.
   */
  async changePassword(accessToken: string, password: string, nonce?: string): Promise<void> {
    const body = { password, ...(nonce && { nonce }) };
    await this.#authed(accessToken, 'PUT', '/auth/v1/user', { body, failed: 'password not changed' });
  }

  async sendReauthCode(accessToken: string): Promise<void> {
    await this.#authed(accessToken, 'GET', '/auth/v1/reauthenticate', { failed: 'code not sent' });
  }

  async refresh(refreshToken: string): Promise<Session> {
    const answer = await this.#auth(
      'token?grant_type=refresh_token',
      { refresh_token: refreshToken },
      longestRenewalMs,
    );
    // Not every answer comes from the backend: a wifi that wants a sign-in first can answer with anything.
    if (!answer.access_token) throw new SupabaseError('network unreachable', 0);
    return sessionFromAuth(answer);
  }

  /** Ends a session, so that its tokens can't be used any more. */
  async endSession(accessToken: string): Promise<void> {
    await this.#authed(accessToken, 'POST', '/auth/v1/logout?scope=local', { keepalive: true });
  }

  /**
   * The address for signing in with Google. Google then returns to `returnTo`. With `address`, it suggests that
   * account.
   */
  googleUrl(returnTo: string, address?: string): string {
    const query = new URLSearchParams({ provider: 'google', redirect_to: returnTo });
    if (address) query.set('login_hint', address);
    return `${this.settings.url}/auth/v1/authorize?${query}`;
  }

  async totpFactors(accessToken: string): Promise<TotpFactor[]> {
    const { factors } = await this.#authed(accessToken, 'GET', '/auth/v1/user');
    return ((factors ?? []) as Fields[])
      .filter(({ factor_type }) => factor_type === 'totp')
      .map(({ id, status }) => ({ id: String(id), verified: status === 'verified' }));
  }

  async enrollTotp(accessToken: string): Promise<NewTotpFactor> {
    const body = { factor_type: 'totp', friendly_name: `Orvane ${Date.now()}`, issuer: 'Orvane' };
    const { id, totp } = await this.#authed(accessToken, 'POST', '/auth/v1/factors', { body });
    const { qr_code, secret } = Object(totp) as Fields;
    return { id: String(id), qr: String(qr_code ?? ''), secret: String(secret ?? '') };
  }

  /** Passes the second step. Returns a session that has passed it. */
  async verifyTotp(accessToken: string, factorId: string, code: string): Promise<Session> {
    const factor = `/auth/v1/factors/${encodeURIComponent(factorId)}`;
    const { id } = await this.#authed(accessToken, 'POST', `${factor}/challenge`, { body: {} });
    const body = { challenge_id: id, code };
    return sessionFromAuth(await this.#authed(accessToken, 'POST', `${factor}/verify`, { body }));
  }

  /** Whether a session can read the plan: it has passed the second step, or the account has none. */
  async twoStepOk(accessToken: string): Promise<boolean> {
    const answer: unknown = await this.#authed(accessToken, 'POST', '/rest/v1/rpc/two_step_ok', { body: {} });
    return answer === true;
  }

  async removeTotp(accessToken: string, factorId: string): Promise<void> {
    await this.#authed(accessToken, 'DELETE', `/auth/v1/factors/${encodeURIComponent(factorId)}`);
  }

  /** Sends a request to a table or procedure with the rights of a session. Null if the answer is empty. */
  async #data({ accessToken }: Session, path: string, request: Request, prefer?: string): Promise<unknown> {
    const headers = {
      authorization: `Bearer ${accessToken}`,
      'content-type': 'application/json',
      ...(prefer && { prefer }),
    };
    const answer = await this.#send(`/rest/v1/${path}`, { ...request, headers });
    if (!answer.ok) throw failure(answer, tableMessages, 'request failed');
    return answer.text ? JSON.parse(answer.text) : null;
  }

  async #firstRow(session: Session, path: string, keepalive = false): Promise<Fields | undefined> {
    const rows = await this.#data(session, path, { keepalive });
    return (rows as Fields[])[0];
  }

  async pull(session: Session): Promise<PlanRow | null> {
    const row = await this.#firstRow(session, `${planOf(session)}&select=rev,updated_at,device,doc`);
    if (!row) return null;
    const { updated_at: updatedAt, device } = row;
    const { [writesKey]: writes = {}, ...doc } = Object(row.doc) as PlanDocument & {
      [writesKey]?: PlanWrites;
    };
    return { rev: revisionOf(row), updatedAt: String(updatedAt), device: String(device ?? ''), doc, writes };
  }

  /** Reads only the revision of the plan. */
  async peekRev(session: Session, keepalive = false): Promise<number | null> {
    const row = await this.#firstRow(session, `${planOf(session)}&select=rev`, keepalive);
    return row ? revisionOf(row) : null;
  }

  /** Writes the plan. Returns false if another device has written it since the base revision. */
  async push(session: Session, write: PlanWrite): Promise<boolean> {
    const { text, writes, base, rev, device, at, keepalive = false } = write;
    const fields = JSON.stringify({
      rev,
      device,
      updated_at: at,
      ...(base === null && { user_id: session.userId }),
    });
    const doc = `${text.slice(0, -1)},"${writesKey}":${JSON.stringify(writes)}}`;
    const body = storableText(`{"doc":${doc},${fields.slice(1)}`);
    if (base === null) return this.#insertPlan(session, body);
    const request = { method: 'PATCH', body, keepalive };
    // Only the revision is returned, because the plan is large.
    const path = `${planOf(session)}&rev=eq.${base}&select=rev`;
    const changed = await this.#data(session, path, request, 'return=representation');
    return (changed as unknown[]).length > 0;
  }

  /** Writes the first plan of an account. Returns false if another device has already done so. */
  async #insertPlan(session: Session, body: string): Promise<boolean> {
    try {
      await this.#data(session, 'orvane_store', { method: 'POST', body }, 'return=minimal');
      return true;
    } catch (error) {
      if (error instanceof SupabaseError && error.status === 409) return false;
      throw error;
    }
  }

  async lastWrite(session: Session): Promise<LastWrite | null> {
    const row = await this.#firstRow(session, `${planOf(session)}&select=rev,device,updated_at`);
    if (!row) return null;
    const { device, updated_at: updatedAt } = row;
    return {
      rev: revisionOf(row),
      device: device == null ? null : String(device),
      updatedAt: String(updatedAt),
    };
  }

  /** The latest version of the terms that the account has accepted. */
  async latestTerms(session: Session): Promise<string | null> {
    const newest = 'select=terms_version&order=accepted_at.desc&limit=1';
    const row = await this.#firstRow(session, `terms_acceptance?${ofUser(session)}&${newest}`);
    return row ? String(row.terms_version) : null;
  }

  async acceptTerms(session: Session, version: string): Promise<void> {
    const body = JSON.stringify({ user_id: session.userId, terms_version: version });
    await this.#data(session, 'terms_acceptance', { method: 'POST', body }, 'return=minimal');
  }

  /** Sends any request to a table, or to a procedure as "rpc/<name>". */
  async rest(
    session: Session,
    method: string,
    path: string,
    body?: unknown,
    prefer?: string,
  ): Promise<unknown> {
    const sent = body === undefined ? undefined : storableJson(body);
    const keepalive = isLeaving || globalThis.document?.hidden;
    return this.#data(session, path, { method, body: sent, keepalive }, prefer);
  }
}

const ofUser = ({ userId }: Session): string => `user_id=eq.${encodeURIComponent(userId)}`;
const planOf = (session: Session): string => `orvane_store?${ofUser(session)}`;
const revisionOf = ({ rev }: Fields): number => Number(rev) || 0;

/** The fields of an answer. Empty if it isn't valid JSON. */
function fieldsOf({ text }: Answer): Fields {
  try {
    return JSON.parse(text) ?? {};
  } catch {
    return {};
  }
}

function failure(
  answer: Answer,
  messages: readonly string[],
  fallback: string,
  withCode = false,
): SupabaseError {
  const body = fieldsOf(answer);
  const message = messages.map((name) => body[name]).find(Boolean);
  const code = withCode ? (body.error_code ?? body.code) : undefined;
  return new SupabaseError(
    String(message ?? `${fallback} (${answer.status})`),
    answer.status,
    code ? String(code) : undefined,
  );
}
