import { buildConfig } from '#foundation/build-settings.ts';
import { isNativeApp } from '#foundation/phone-app.ts';
import { safeLink } from '#foundation/safe-link.ts';
import { apiUrl, hasServerPart } from '#foundation/server-address.ts';
import {
  googleScopes,
  missingGoogleScopes,
  NeedsConsentError,
  ScopeError,
} from '#plan/calendar/google-access.ts';

/** Temporary access to Google. The field names are Google's. */
export interface GoogleGrant {
  access_token: string;
  /** In seconds. */
  expires_in?: number | undefined;
  scope?: string | undefined;
}

/**
 * Stores the long-lived link with which the application's server can renew the access, and identifies the person to the
 * server.
 */
export interface GoogleServerLink {
  /** The id of the plan that contains the link. Access that was granted for one plan isn't used for another. */
  plan(): string | undefined;
  load(): string | null;
  save(link: string | null): void;
  headers(): Promise<Record<string, string>>;
}

interface Reply extends Partial<GoogleGrant> {
  url?: string;
  link?: string;
  error?: string;
}

/** The message that the pop-up window sends to the page after the person has answered. */
type PopupMessage = Reply & { type: 'orvane-google' };

const popupName = 'orvane-google';
const popupSize = 'width=520,height=680';
const closedCheckMs = 700;
const patienceMs = 5 * 60_000;

const isPopupMessage = (data: unknown): data is PopupMessage =>
  typeof data === 'object' && data !== null && 'type' in data && data.type === popupName;

/** Waits for the answer of the person in the pop-up window. */
function answerFrom(popup: Window): Promise<PopupMessage> {
  return new Promise((done, refuse) => {
    const end = () => {
      removeEventListener('message', receive);
      clearInterval(check);
      clearTimeout(timer);
    };
    const fail = (message: string) => {
      end();
      refuse(new NeedsConsentError(message));
    };
    const receive = ({ origin, data }: MessageEvent<unknown>) => {
      if (origin !== location.origin || !isPopupMessage(data)) return;
      end();
      done(data);
    };
    addEventListener('message', receive);
    // The last message may arrive after the window has closed, so one more check is made.
    let wasClosed = false;
    const check = setInterval(() => {
      if (wasClosed) fail('Google sign-in was closed.');
      wasClosed = popup.closed;
    }, closedCheckMs);
    const timer = setTimeout(() => fail('Google sign-in timed out.'), patienceMs);
  });
}

/** The error that refers the person to the web application, because the phone app can't open Google's sign-in. */
export function askOnTheWeb(): NeedsConsentError {
  const { host } = new URL(buildConfig.appOrigin);
  return new NeedsConsentError(
    `Connect Google in the web app first: open ${host}, go to Global Settings › Connections, then sync here.`,
  );
}

/** Access to Google through the application's own server, which can renew it without asking the person. */
export class GoogleServerSignIn {
  readonly #link: GoogleServerLink;
  /** Whether the server has no part for Google. It is then not asked again until the page is reloaded. */
  #isMissing = !hasServerPart('google');

  constructor(link: GoogleServerLink) {
    this.#link = link;
  }

  /** The plan for which access is requested. */
  get plan(): string | undefined {
    return this.#link.plan();
  }

  /** Whether access can be renewed without asking the person. */
  canRenew(): boolean {
    return !this.#isMissing && Boolean(this.#link.load());
  }

  forgetLink(): void {
    this.#link.save(null);
  }

  /** Gets access, asking the person only if `interactive`. Undefined if the server has no part for Google. */
  async grant(interactive: boolean): Promise<GoogleGrant | undefined> {
    if (this.#isMissing) return undefined;
    const link = this.#link.load();
    if (link) {
      const renewed = await this.#renew(link);
      if (renewed !== 'dead') return renewed;
      this.forgetLink();
    }
    if (!interactive) throw new NeedsConsentError();
    if (isNativeApp()) throw askOnTheWeb();
    return this.#askPerson();
  }

  /** Makes the server revoke the link. The result doesn't matter to callers. */
  async revoke(): Promise<void> {
    const link = this.#link.load();
    if (!link) return;
    this.forgetLink();
    await this.#post('revoke', { link }).catch(() => {});
  }

  async #post(endpoint: 'token' | 'start' | 'revoke', body: object): Promise<Response> {
    const headers = { 'content-type': 'application/json', ...(await this.#link.headers()) };
    // Nothing else ends a link, so the page can be closed meanwhile.
    const keepalive = endpoint === 'revoke';
    const request = { method: 'POST', headers, body: JSON.stringify(body), keepalive };
    return fetch(apiUrl(`/api/google/${endpoint}`), request);
  }

  async #ask(
    endpoint: 'token' | 'start',
    body: object,
  ): Promise<{ response: Response; reply: Reply } | undefined> {
    const response = await this.#post(endpoint, body);
    const isJson = response.headers.get('content-type')?.includes('json');
    if (response.status === 404 || response.status === 501 || !isJson) {
      this.#isMissing = true;
      return undefined;
    }
    return { response, reply: (await response.json().catch(() => null)) ?? {} };
  }

  async #renew(link: string): Promise<GoogleGrant | 'dead' | undefined> {
    const answer = await this.#ask('token', { link });
    if (!answer) return undefined;
    const { response, reply } = answer;
    if (response.status === 410) return 'dead';
    const { access_token, expires_in, scope, error } = reply;
    if (!response.ok || !access_token) throw new Error(error || 'Could not reach Google.');
    const missing = missingGoogleScopes(scope);
    if (missing.length) {
      this.forgetLink();
      throw new ScopeError(missing);
    }
    return { access_token, expires_in };
  }

  async #askPerson(): Promise<GoogleGrant | undefined> {
    const plan = this.#link.plan();
    // Opened before the first request, because browsers only allow it directly after a press.
    const popup = window.open('', popupName, popupSize);
    try {
      const started = await this.#ask('start', { scope: googleScopes.join(' ') });
      if (!started) return undefined;
      const { url, error } = started.reply;
      const address = url && safeLink(new URL(url, location.href).href);
      if (!address) throw new Error(error || 'Could not start Google sign-in.');
      if (!popup) throw new NeedsConsentError('Allow pop-ups for Orvane, then press Sync again.');
      popup.location.href = address;

      const answer = await answerFrom(popup);
      const { link, access_token, expires_in, scope } = answer;
      if (answer.error || !link || !access_token) {
        throw new NeedsConsentError(answer.error || 'Google sign-in failed.');
      }
      const missing = missingGoogleScopes(scope);
      if (missing.length) throw new ScopeError(missing);
      if (this.#link.plan() !== plan) throw new NeedsConsentError();
      this.#link.save(link);
      return { access_token, expires_in };
    } finally {
      popup?.close();
    }
  }
}
