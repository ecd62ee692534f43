import { removeStoredKey } from '#foundation/device-storage.ts';
import { answer } from '#foundation/reads.ts';
import type { BackendClient } from './backend-client.ts';
import { SupabaseError } from './backend-error.ts';
import { withLock } from './named-locks.ts';
import { completeSession, isFresh, type Session, sessionKey, storedSession } from './session.ts';
import { SignInWays } from './sign-in-ways.ts';
import { readSyncMeta, writeSharedJson } from './sync-meta.ts';

const signInAgain = 'Sign in again to sync — everything on this device is kept.';

/** What the person reads when they find themselves signed out. */
export const wereSignedOut = `You were signed out. ${signInAgain}`;

/** What is thrown when a session turns out to be over. */
const sessionOver = () => new SupabaseError(`Signed out. ${signInAgain}`, 401);

/** Whether the backend has ended a session, rather than failed to renew it for now. */
function isOver(error: unknown): boolean {
  if (!(error instanceof SupabaseError) || error.offline) return false;
  return [400, 401, 403].includes(error.status) || /refresh token|session|grant|jwt/i.test(error.message);
}

/**
 * The signed-in session. The browser's storage has the only copy of it, so that a sign-out or a renewed token in one
 * tab holds for all of them.
 */
export abstract class AccountSession extends SignInWays {
  #renewing: Promise<void> | undefined;

  /** Puts the account's plan in the place of another one's. */
  protected abstract bindToAccount(userId: string): void;
  /** Tells the person that the session is over. */
  protected abstract sessionEnded(message: string): void;

  /** Whether there is a backend to sign in to. */
  get configured(): boolean {
    return this.client !== undefined;
  }

  /** The session that the browser keeps, whoever's plan lies here. */
  get sessionNow(): Session | undefined {
    return storedSession();
  }

  // What is drawn goes by who is signed in, and not by the tokens, which are another every hour.

  get storedEmail(): string | undefined {
    return answer(() => this.sessionNow?.email ?? undefined);
  }

  get storedUserId(): string | undefined {
    return answer(() => this.sessionNow?.userId);
  }

  /** The session of the account whose plan lies here. */
  protected get session(): Session | undefined {
    const session = this.client && storedSession();
    return session?.userId === readSyncMeta().userId ? session : undefined;
  }

  get hasSession(): boolean {
    return answer(() => this.session !== undefined);
  }

  get email(): string | undefined {
    return answer(() => this.session?.email ?? undefined);
  }

  get userId(): string | undefined {
    return answer(() => this.session?.userId);
  }

  /** Goes on with a session from the backend; `previous` is the one that it renews. */
  protected adopt(session: Session, previous?: Session): void {
    const complete = completeSession(session, previous);
    if (!complete) {
      this.expired();
      throw sessionOver();
    }
    writeSharedJson(sessionKey, complete);
    this.bindToAccount(complete.userId);
  }

  /** Gives up a session that the backend knows no more. The plan stays, and syncs after the next sign-in. */
  protected expired(message = wereSignedOut): void {
    removeStoredKey(sessionKey);
    this.sessionEnded(message);
  }

  /** Renews the access token when it is about to end; all who ask meanwhile wait for the same answer. */
  protected async ensureFresh(): Promise<void> {
    const session = this.session;
    if (!session?.refreshToken || isFresh(session)) return;
    this.#renewing ??= withLock('orvane.auth', () => this.#renew(session.userId)).finally(() => {
      this.#renewing = undefined;
    });
    await this.#renewing;
  }

  /** Has the token renewed before it is used again: with one from before a new password, the backend lets a phone down. */
  protected renewNext(): void {
    const { session } = this;
    if (session?.refreshToken) writeSharedJson(sessionKey, { ...session, expiresAt: 0 });
  }

  async #renew(userId: string): Promise<void> {
    // Another tab may have renewed it meanwhile, or ended it.
    const current = () => (this.userId === userId ? this.session : undefined);
    const session = current();
    if (!this.client || !session || isFresh(session)) return;
    try {
      const renewed = await this.client.refresh(session.refreshToken);
      if (current()?.refreshToken === session.refreshToken) this.adopt(renewed, session);
    } catch (error) {
      const latest = current();
      if (!latest || isFresh(latest)) return;
      if (!isOver(error)) throw error;
      const over = sessionOver();
      this.expired(over.message);
      throw over;
    }
  }

  /** A session that is being left, renewed if it has to be and can be: the backend listens to no other. */
  protected async lastRenewed(session: Session): Promise<Session> {
    if (isFresh(session)) return session;
    const renewed = await this.client?.refresh(session.refreshToken).catch(() => undefined);
    return (renewed && completeSession(renewed, session)) ?? session;
  }

  /** A token for requests to the application's own server and to the backend. */
  async accessToken(): Promise<string | undefined> {
    await this.ensureFresh().catch(() => {});
    return this.session?.accessToken;
  }

  /** Runs a request with the session, its token renewed if that can be. */
  async #withSession<Result>(
    request: (client: BackendClient, session: Session) => Promise<Result>,
  ): Promise<Result | undefined> {
    await this.ensureFresh().catch(() => {});
    const session = this.sessionNow;
    return this.client && session && request(this.client, session);
  }

  /** Asks the backend for a table's rows, or for a procedure as "rpc/<name>"; `null` for an empty answer. */
  async rest(method: string, path: string, body?: unknown, prefer?: string): Promise<unknown> {
    const ask = (client: BackendClient, session: Session) => client.rest(session, method, path, body, prefer);
    return (await this.#withSession(ask)) ?? null;
  }

  /** The newest version of the terms that this account agreed to; `null` when it never did. */
  async latestTerms(): Promise<string | null> {
    if (!this.client) return null;
    const version = await this.#withSession((client, session) => client.latestTerms(session));
    if (version === undefined) throw new Error('No session yet');
    return version;
  }

  async acceptTerms(version: string): Promise<void> {
    if (!this.client) return;
    if (!this.sessionNow) throw new Error('Not signed in');
    await this.#withSession((client, session) => client.acceptTerms(session, version));
  }
}
