import { buildConfig } from '#foundation/build-settings.ts';
import { readStoredText, removeStoredKey, writeStoredText } from '#foundation/device-storage.ts';
import { isNativeApp } from '#foundation/phone-app.ts';
import { Trigger, track } from '#foundation/signals.ts';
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

export interface GoogleRequest {
  method?: 'GET' | 'POST' | 'PATCH' | 'DELETE';
  query?: Readonly<Record<string, string | undefined>> | undefined;
  body?: unknown;
}

/** The page's access to Google Calendar and Google Tasks. The token is only kept in memory. */
export class GoogleConnection {
  readonly clientId: string;
  #server: GoogleServerSignIn | undefined;
  #token: string | undefined;
  /** Slightly earlier than the time at which Google ends the access. */
  #expiresAt = 0;
  /** The plan for which the access was granted. */
  #plan: string | undefined;
  #pending: Promise<void> | undefined;
  #everConnected = readStoredText(grantedKey) === '1';
  /** Signals when access was granted or has ended. */
  readonly #changes = new Trigger();

  constructor(clientId: string = buildConfig.googleClientId) {
    this.clientId = clientId;
  }

  /** Makes the application's own server renew the access. */
  useServer(link: GoogleServerLink): void {
    this.#server = new GoogleServerSignIn(link);
  }

  /** Whether this build can use Google at all. */
  isConfigured(): boolean {
    return this.clientId !== '';
  }

  isConnected(): boolean {
    return this.#lasts(0);
  }

  #lasts(ms: number): boolean {
    track(this.#changes);
    const isOurs = this.#token !== undefined && this.#plan === this.#server?.plan;
    return isOurs && Date.now() < this.#expiresAt - ms;
  }

  /** Whether the access is valid for at least some more minutes. */
  isFresh(): boolean {
    return this.#lasts(freshMs);
  }

  /** Whether access was granted on this device before, and not revoked. */
  hasEverConnected(): boolean {
    track(this.#changes);
    return this.#everConnected;
  }

  canRenewSilently(): boolean {
    return this.#server?.canRenew() ?? false;
  }

  /** Renews the access if necessary, without ever asking the person. Returns whether there is access. */
  async renewQuietly(): Promise<boolean> {
    if (this.isFresh()) return true;
    const isRenewed =
      this.canRenewSilently() &&
      (await this.connect(false).then(
        () => true,
        () => false,
      ));
    // Access that simply expires causes no other signal.
    if (!isRenewed) this.#changes.note();
    return isRenewed;
  }

  /** Gets access, and asks the person if necessary and allowed. Simultaneous calls share one request. */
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

  /** The access token. Gets access first if there is none. */
  async token(interactive = true): Promise<string> {
    if (!this.isConnected()) await this.connect(interactive);
    if (!this.#token || !this.isConnected()) throw new Error('Google did not return a token.');
    return this.#token;
  }

  /** The access token for saving a change. If the person has to be asked and doesn't answer soon, it fails. */
  async tokenForWrite(): Promise<string> {
    let timer: ReturnType<typeof setTimeout> | undefined;
    const late = new Promise<never>((_, fail) => {
      timer = setTimeout(() => fail(new NeedsConsentError(lateForWrite)), writePatienceMs);
    });
    const token = this.token();
    // After the timeout, nobody handles an error of the original request.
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

  /** Drops access with a missing permission, so that the person is asked again. Returns the error to throw. */
  dropShortGrant(): ScopeError {
    this.forget();
    this.#server?.forgetLink();
    return new ScopeError();
  }

  /** Ends the access, here and at Google. */
  disconnect(): void {
    const token = this.#token;
    void this.#server?.revoke();
    this.#everConnected = false;
    setGoogleGranted(false);
    this.forget();
    if (token) revokeInPage(token);
  }

  /** Sends a request with a token. If Google refuses the token, tries once more with a new one. */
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
        // The page may be closed right after something was deleted.
        keepalive: method === 'DELETE',
        headers: {
          authorization: `Bearer ${token}`,
          ...(body !== undefined && { 'content-type': 'application/json' }),
        },
        ...(body !== undefined && { body: JSON.stringify(body) }),
      }).catch(async (error: unknown) => {
        // When a page is closed, its requests fail first. The delay keeps the page from treating this as an answer in
        // its last moment.
        if (globalThis.document) await new Promise((resolve) => setTimeout(resolve, leavingMs));
        throw error;
      });
    const token = await getToken();
    let response = await send(token);
    if (response.status === 401) {
      // Another request may have got a new token in the meantime.
      if (this.#token === token) this.forget();
      response = await send(await getToken());
    }
    if (await isScopeRefusal(response)) throw this.dropShortGrant();
    return response;
  }
}
