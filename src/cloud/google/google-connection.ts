import { buildConfig } from '#foundation/build-settings.ts';
import { readStoredText, removeStoredKey, writeStoredText } from '#foundation/device-storage.ts';
import { isNativeApp } from '#foundation/phone-shell.ts';
import { ChangeSignal, noteRead } from '#foundation/reads.ts';
import { isScopeRefusal, NeedsConsentError, ScopeError } from '#plan/calendar/google-access.ts';
import { trackEvent } from '#plan/document/usage-hooks.ts';
import { askGoogleInPage, revokeInPage } from './page-sign-in.ts';
import {
  askOnTheWeb,
  type GoogleGrant,
  type GoogleServerLink,
  GoogleServerSignIn,
} from './server-sign-in.ts';

const grantedKey = 'orvane.google.granted.v1';
const usualLifetimeS = 3600;
const marginMs = 60_000;
const leavingMs = 500;
const freshMs = 5 * 60_000;
const writePatienceMs = 6_000;
const lateForWrite =
  'Google needs you to sign in again before this can be saved. Finish in the Google window that opened (or press Reconnect in Global Settings › Connections), then save again.';

function setGoogleGranted(isGranted: boolean): void {
  if (isGranted) writeStoredText(grantedKey, '1');
  else removeStoredKey(grantedKey);
}

/** A request to Google. */
export interface GoogleRequest {
  method?: 'GET' | 'POST' | 'PATCH' | 'DELETE';
  query?: Readonly<Record<string, string | undefined>> | undefined;
  body?: unknown;
}

/** The page's access to Google: one for its calendars and its tasks. It is held in memory only. */
export class GoogleConnection {
  readonly clientId: string;
  #server: GoogleServerSignIn | undefined;
  #token: string | undefined;
  /** A little before Google ends it. */
  #expiresAt = 0;
  /** The plan that it was given for. */
  #plan: string | undefined;
  #pending: Promise<void> | undefined;
  #everConnected = readStoredText(grantedKey) === '1';
  /** Access that was given, or has gone. */
  readonly #changes = new ChangeSignal();

  constructor(clientId: string = buildConfig.googleClientId) {
    this.clientId = clientId;
  }

  /** Has the application's own server renew the access from now on. */
  useServer(link: GoogleServerLink): void {
    this.#server = new GoogleServerSignIn(link);
  }

  /** Whether this build can reach Google at all. */
  isConfigured(): boolean {
    return this.clientId !== '';
  }

  isConnected(): boolean {
    return this.#lasts(0);
  }

  #lasts(ms: number): boolean {
    noteRead(this.#changes);
    const isOurs = this.#token !== undefined && this.#plan === this.#server?.plan;
    return isOurs && Date.now() < this.#expiresAt - ms;
  }

  /** Whether the access lasts for some minutes yet. */
  isFresh(): boolean {
    return this.#lasts(freshMs);
  }

  /** Whether access was given on this device at some time, and not taken back. */
  hasEverConnected(): boolean {
    noteRead(this.#changes);
    return this.#everConnected;
  }

  canRenewSilently(): boolean {
    return this.#server?.canRenew() ?? false;
  }

  /** Sees to it that access lasts, without ever asking the person; tells whether it does. */
  async renewQuietly(): Promise<boolean> {
    if (this.isFresh()) return true;
    const isRenewed =
      this.canRenewSilently() &&
      (await this.connect(false).then(
        () => true,
        () => false,
      ));
    // What there was ends by itself, and nobody else tells of that.
    if (!isRenewed) this.#changes.note();
    return isRenewed;
  }

  /** Gets access, with the person's help unless that is ruled out. All who ask meanwhile wait for the same answer. */
  connect(interactive = true): Promise<void> {
    this.#pending ??= this.#connect(interactive).finally(() => {
      this.#pending = undefined;
    });
    return this.#pending;
  }

  async #connect(interactive: boolean): Promise<void> {
    if (!this.isConfigured()) {
      throw new Error('No Google client id. Set ORVANE_GOOGLE_CLIENT_ID, and restart.');
    }
    if (!interactive && !this.canRenewSilently()) throw new NeedsConsentError();
    const plan = this.#server?.plan;
    this.#take(await this.#requestGrant(interactive), plan);
    if (interactive) trackEvent('google_connected');
  }

  async #requestGrant(interactive: boolean): Promise<GoogleGrant> {
    const grant = await this.#server?.grant(interactive);
    if (grant) return grant;
    // Google's own script always asks the person.
    if (!interactive) throw new NeedsConsentError();
    if (isNativeApp()) throw askOnTheWeb();
    return askGoogleInPage(this.clientId);
  }

  #take({ access_token, expires_in }: GoogleGrant, plan: string | undefined): void {
    const lifetimeS = Number(expires_in);
    const lasts = lifetimeS > 0 && Number.isFinite(lifetimeS) ? lifetimeS : usualLifetimeS;
    this.#token = access_token;
    this.#plan = plan;
    this.#expiresAt = Date.now() + lasts * 1000 - marginMs;
    this.#everConnected = true;
    setGoogleGranted(true);
    this.#changes.note();
  }

  /** The access token; gets one first when there is none. */
  async token(interactive = true): Promise<string> {
    if (!this.isConnected()) await this.connect(interactive);
    if (!this.#token || !this.isConnected()) throw new Error('Google did not return a token.');
    return this.#token;
  }

  /** The access token for a change that waits to be saved: the person is given a moment to help, and then told. */
  async tokenForWrite(): Promise<string> {
    let timer: ReturnType<typeof setTimeout> | undefined;
    const late = new Promise<never>((_, fail) => {
      timer = setTimeout(() => fail(new NeedsConsentError(lateForWrite)), writePatienceMs);
    });
    const token = this.token();
    // Whoever comes too late has nobody left to tell.
    token.catch(() => {});
    try {
      return await Promise.race([token, late]);
    } finally {
      clearTimeout(timer);
    }
  }

  forget(): void {
    this.#token = undefined;
    this.#expiresAt = 0;
    this.#changes.note();
  }

  /** Forgets access that lacks a permission, so that the person is asked anew, and gives the error that says so. */
  dropShortGrant(): ScopeError {
    this.forget();
    this.#server?.forgetLink();
    return new ScopeError();
  }

  /** Gives the access up, here and at Google. */
  disconnect(): void {
    const token = this.#token;
    void this.#server?.revoke();
    this.#everConnected = false;
    setGoogleGranted(false);
    this.forget();
    if (token) revokeInPage(token);
  }

  /** Sends a request with a token, and once more with a new one when Google refuses the first. */
  async request(
    address: string,
    { method = 'GET', query = {}, body }: GoogleRequest,
    getToken: () => Promise<string>,
  ): Promise<Response> {
    const url = new URL(address, globalThis.location?.href);
    for (const [name, value] of Object.entries(query)) {
      if (value !== undefined) url.searchParams.set(name, value);
    }
    const send = (token: string) =>
      fetch(url, {
        method,
        // The page may close right after something was deleted.
        keepalive: method === 'DELETE',
        headers: {
          authorization: `Bearer ${token}`,
          ...(body !== undefined && { 'content-type': 'application/json' }),
        },
        ...(body !== undefined && { body: JSON.stringify(body) }),
      }).catch(async (error: unknown) => {
        // A page that is left ends its requests first. Nobody is to take that for an answer in its last moment.
        if (globalThis.document) await new Promise((resolve) => setTimeout(resolve, leavingMs));
        throw error;
      });
    const token = await getToken();
    let response = await send(token);
    if (response.status === 401) {
      // Another request may have brought a new one meanwhile.
      if (this.#token === token) this.forget();
      response = await send(await getToken());
    }
    if (await isScopeRefusal(response)) throw this.dropShortGrant();
    return response;
  }
}
