import { buildConfig } from '#foundation/build-settings.ts';
import { isNativeApp } from '#foundation/phone-shell.ts';
import { safeLink } from '#foundation/safe-link.ts';
import { apiUrl, hasServerPart } from '#foundation/server-address.ts';
import {
  googleScopes,
  missingGoogleScopes,
  NeedsConsentError,
  ScopeError,
} from '#plan/calendar/google-access.ts';

/** Access to Google for a while, in the words in which it is given. */
export interface GoogleGrant {
  access_token: string;
  /** In seconds. */
  expires_in?: number | undefined;
  scope?: string | undefined;
}

/** Keeps the long-lived link by which the application's server renews the access, and says to the server who asks. */
export interface GoogleServerLink {
  /** Names the plan that the link lies in: access that was given for one is not used for another. */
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

/** What the pop-up sends to the page that opened it, once the person has answered there. */
type PopupMessage = Reply & { type: 'orvane-google' };

const popupName = 'orvane-google';
const popupSize = 'width=520,height=680';
const closedCheckMs = 700;
const patienceMs = 5 * 60_000;

const isPopupMessage = (data: unknown): data is PopupMessage =>
  typeof data === 'object' && data !== null && 'type' in data && data.type === popupName;

/** Waits for what the person answers in the pop-up. */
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
    // What the window said last may arrive after it has closed.
    let wasClosed = false;
    const check = setInterval(() => {
      if (wasClosed) fail('Google sign-in was closed.');
      wasClosed = popup.closed;
    }, closedCheckMs);
    const timer = setTimeout(() => fail('Google sign-in timed out.'), patienceMs);
  });
}

/** Sends the person to the web application: the phone app never opens Google's sign-in itself. */
export function askOnTheWeb(): NeedsConsentError {
  const { host } = new URL(buildConfig.appOrigin);
  return new NeedsConsentError(
    `Connect Google in the web app first: open ${host}, go to Global Settings › Connections, then sync here.`,
  );
}

/** Access to Google through the application's own server, which can renew it without the person. */
export class GoogleServerSignIn {
  readonly #link: GoogleServerLink;
  /** The server has no part for Google; it is not asked again before the page is loaded anew. */
  #isMissing = !hasServerPart('google');

  constructor(link: GoogleServerLink) {
    this.#link = link;
  }

  /** The plan that access is asked for now. */
  get plan(): string | undefined {
    return this.#link.plan();
  }

  /** Whether access can be renewed without the person. */
  canRenew(): boolean {
    return !this.#isMissing && Boolean(this.#link.load());
  }

  forgetLink(): void {
    this.#link.save(null);
  }

  /** Gets access, with the person's help only if they are there; none when the server has no part for Google. */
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

  /** Has the server give up a link; nobody waits for that. */
  async revoke(): Promise<void> {
    const link = this.#link.load();
    if (!link) return;
    this.forgetLink();
    await this.#post('revoke', { link }).catch(() => {});
  }

  async #post(endpoint: 'token' | 'start' | 'revoke', body: object): Promise<Response> {
    const headers = { 'content-type': 'application/json', ...(await this.#link.headers()) };
    const request = { method: 'POST', headers, body: JSON.stringify(body) };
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
    // Opened before anything is asked: the browser then still counts the person's press.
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
