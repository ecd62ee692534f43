import type { BackendClient } from '#cloud/backend-client.ts';
import { SupabaseError } from '#cloud/backend-error.ts';
import { withLock } from '#cloud/named-locks.ts';
import { readSyncMeta, writeSharedJson } from '#cloud/sync-meta.ts';
import { removeStoredKey } from '#foundation/device-storage.ts';
import { computed } from '#foundation/signals.ts';
import { completeSession, isFresh, type Session, sessionKey, storedSession } from './session.ts';
import { SignInWays } from './sign-in-ways.ts';

const signInAgain = 'Sign in again to sync — everything on this device is kept.';

/** The message for a person whose session has ended. */
export const wereSignedOut = `You were signed out. ${signInAgain}`;

/** The error for a session that has ended. */
const sessionOver = () => new SupabaseError(`Signed out. ${signInAgain}`, 401);

/**
 * Whether an error means that the backend has ended the session. A firewall, a wifi that wants a sign-in or a busy
 * backend can also refuse to renew it, and then it goes on later.
 */
function isOver(error: unknown): boolean {
  if (!(error instanceof SupabaseError) || ![400, 401, 403, 404].includes(error.status)) return false;
  return /refresh token|session|user|grant/i.test(error.message);
}

/**
 * The signed-in session. It is only kept in the browser's storage, not in memory, so that signing out or renewing the
 * token in one tab applies to all of them.
 */
export abstract class AccountSession extends SignInWays {
  #renewing: Promise<void> | undefined;

  /** Replaces the plan by that of another account. */
  protected abstract bindToAccount(userId: string): void;
  /** Tells the person that the session has ended. */
  protected abstract sessionEnded(message: string): void;

  /** Whether this build has a backend. */
  get configured(): boolean {
    return this.client !== undefined;
  }

  /** The stored session, even if it belongs to another account than the plan on this device. */
  get sessionNow(): Session | undefined {
    return storedSession();
  }

  // Screens depend on who is signed in, but not on the tokens, which change every hour.

  get storedEmail(): string | undefined {
    return computed(() => this.sessionNow?.email ?? undefined);
  }

  get storedUserId(): string | undefined {
    return computed(() => this.sessionNow?.userId);
  }

  /** The session, if it belongs to the account whose plan is on this device. */
  protected get session(): Session | undefined {
    const session = this.client && storedSession();
    return session?.userId === readSyncMeta().userId ? session : undefined;
  }

  get hasSession(): boolean {
    return computed(() => this.session !== undefined);
  }

  get email(): string | undefined {
    return computed(() => this.session?.email ?? undefined);
  }

  get userId(): string | undefined {
    return computed(() => this.session?.userId);
  }

  /** Stores a session from the backend. `previous` is the session that it renews. */
  protected adopt(session: Session, previous?: Session): void {
    const complete = completeSession(session, previous);
    if (!complete) {
      this.expired();
      throw sessionOver();
    }
    writeSharedJson(sessionKey, complete);
    this.bindToAccount(complete.userId);
  }

  /**
   * Ends a session that the backend no longer accepts. The plan stays on the device, and syncs after the next sign-in.
   */
  protected expired(message = wereSignedOut): void {
    removeStoredKey(sessionKey);
    this.sessionEnded(message);
  }

  /** Renews the access token if it is about to expire. Simultaneous calls share one request. */
  protected async ensureFresh(): Promise<void> {
    const session = this.session;
    if (!session?.refreshToken || isFresh(session)) return;
    this.#renewing ??= withLock('orvane.auth', () => this.#renew(session.userId)).finally(() => {
      this.#renewing = undefined;
    });
    await this.#renewing;
  }

  async #renew(userId: string): Promise<void> {
    // Another tab may have renewed or ended the session in the meantime.
    const current = () => (this.userId === userId ? this.session : undefined);
    const session = current();
    if (!this.client || !session || isFresh(session)) return;
    try {
      const renewed = await this.client.refresh(session.refreshToken);
      if (current()?.refreshToken === session.refreshToken) this.adopt(renewed, session);
    } catch (error) {
      if (current()?.refreshToken !== session.refreshToken) return this.#renew(userId);
      if (!isOver(error)) throw error;
      const over = sessionOver();
      this.expired(over.message);
      throw over;
    }
  }

  /**
   * The session that is being ended, renewed if necessary and possible, because the backend only accepts a valid one.
   */
  protected async lastRenewed(session: Session): Promise<Session> {
    if (isFresh(session)) return session;
    const renewed = await this.client?.refresh(session.refreshToken).catch(() => undefined);
    return (renewed && completeSession(renewed, session)) ?? session;
  }

  /** A valid access token for requests to the application's own server and to the backend. */
  async accessToken(): Promise<string | undefined> {
    await this.ensureFresh().catch(() => {});
    return this.session?.accessToken;
  }

  /**
   * Runs a request with the session, after renewing its token if necessary. Undefined if nobody is signed in.
   *
   * The backend can refuse a token that seems to be valid here: the clock was set back, or another device has ended the
   * session. Renewing it finds that out, and the request is sent again.
   */
  protected async withSession<Result>(
    request: (client: BackendClient, session: Session) => Promise<Result>,
  ): Promise<Result | undefined> {
    await this.ensureFresh().catch(() => {});
    const session = this.sessionNow;
    if (!this.client || !session) return undefined;
    try {
      return await request(this.client, session);
    } catch (error) {
      if (!(error instanceof SupabaseError && error.status === 401)) throw error;
      if (this.session?.accessToken === session.accessToken) {
        writeSharedJson(sessionKey, { ...session, expiresAt: 0 });
        await this.ensureFresh().catch(() => {});
      }
      const renewed = this.session;
      if (renewed?.userId !== session.userId || renewed.accessToken === session.accessToken) throw error;
      return request(this.client, renewed);
    }
  }

  /**
   * Sends a request to the backend. `path` is a table with its query, or a procedure as "rpc/<name>". Null if the
   * answer is empty.
   */
  async rest(method: string, path: string, body?: unknown, prefer?: string): Promise<unknown> {
    const ask = (client: BackendClient, session: Session) => client.rest(session, method, path, body, prefer);
    return (await this.withSession(ask)) ?? null;
  }

  /** The latest version of the terms that this account has accepted. Null if there is none. */
  async latestTerms(): Promise<string | null> {
    if (!this.client) return null;
    const version = await this.withSession((client, session) => client.latestTerms(session));
    if (version === undefined) throw new Error('No session yet');
    return version;
  }

  async acceptTerms(version: string): Promise<void> {
    if (!this.client) return;
    if (!this.sessionNow) throw new Error('Not signed in');
    await this.withSession((client, session) => client.acceptTerms(session, version));
  }
}
