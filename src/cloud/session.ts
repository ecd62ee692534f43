import { base64UrlText } from '#foundation/base64-url.ts';
import {
  readSessionJson,
  readStoredJson,
  removeSessionKey,
  writeSessionJson,
} from '#foundation/device-storage.ts';

/** What a signed-in person's requests are made with. */
export interface Session {
  accessToken: string;
  /** Gets the next access token; may be empty. */
  refreshToken: string;
  /** When the access token ends, in seconds since 1970. */
  expiresAt: number;
  userId: string;
  email: string | null;
}

/** Where the session is kept for all tabs. */
export const sessionKey = 'orvane.session.v1';
const oauthStartedKey = 'orvane.oauth.started';
const oauthPatienceMs = 30 * 60_000;
const defaultLifetime = 3600;
/** A token that ends sooner than this is renewed before it is used. */
const freshForSeconds = 60;

/** The session that the browser keeps. */
export function storedSession(): Session | undefined {
  return readStoredJson<Session>(sessionKey);
}

/** The time in whole seconds, as sessions count it. */
export function nowInSeconds(): number {
  return Math.floor(Date.now() / 1000);
}

/** Whether a session's token can be used for a while yet. */
export function isFresh({ expiresAt }: Session): boolean {
  return expiresAt > nowInSeconds() + freshForSeconds;
}

/** What the backend wrote into a token, unverified: good for names, never for rights. */
export interface TokenPayload {
  sub?: string;
  email?: string;
  /** How far the session has come: "aal2" after the second step. */
  aal?: string;
}

/** The readable middle of a token; empty when there is none. */
export function tokenPayload(token: string): TokenPayload {
  try {
    return Object(JSON.parse(base64UrlText(token.split('.')[1] ?? '')));
  } catch {
    return {};
  }
}

/** How many steps of signing in a token has behind it. */
export function tokenAssuranceLevel(token: string): string {
  return String(tokenPayload(token).aal ?? 'aal1');
}

/** What the backend answers to a good sign-in. */
export interface AuthAnswer {
  access_token?: unknown;
  refresh_token?: unknown;
  expires_at?: unknown;
  expires_in?: unknown;
  user?: { id?: unknown; email?: string | null };
}

/**
 * When a token ends that has just been handed out.
 *
 * The backend tells the moment by its own clock. To a slow one here it would seem hours away when the token is long
 * over, and to a fast one to have passed before the token was ever used.
 */
function endOfToken({ expires_at, expires_in }: Pick<AuthAnswer, 'expires_at' | 'expires_in'>): number {
  const now = nowInSeconds();
  const end = now + (Number(expires_in) || defaultLifetime);
  const told = Number(expires_at);
  return told > now + freshForSeconds ? Math.min(told, end) : end;
}

/** Reads the session out of an answer; what is missing stays empty. */
export function sessionFromAuth(answer: AuthAnswer): Session {
  return {
    accessToken: String(answer.access_token ?? ''),
    refreshToken: String(answer.refresh_token ?? ''),
    expiresAt: endOfToken(answer),
    userId: String(answer.user?.id ?? ''),
    email: answer.user?.email ?? null,
  };
}

/** Fills a session's gaps from its token and from the session before it; none when nobody can be told from it. */
export function completeSession(session: Session, previous?: Session): Session | undefined {
  const { sub, email } = tokenPayload(session.accessToken);
  const userId = session.userId || sub || previous?.userId;
  if (!session.accessToken || !userId) return undefined;
  return {
    ...session,
    userId,
    email: session.email ?? email ?? previous?.email ?? null,
    refreshToken: session.refreshToken || previous?.refreshToken || '',
  };
}

/** Whether signing in with Google has left a session in the page's address. */
export function comesWithSession(): boolean {
  return globalThis.location?.hash.includes('access_token') ?? false;
}

/** Takes the session that signing in with Google left in the page's address, and cleans the address. */
export function sessionFromUrlHash(): Session | undefined {
  if (!comesWithSession()) return undefined;
  const fields = Object.fromEntries(new URLSearchParams(location.hash.slice(1)));
  const accessToken = fields.access_token;
  if (!accessToken) return undefined;
  history.replaceState(null, '', location.pathname + location.search);
  const { sub, email } = tokenPayload(accessToken);
  return {
    accessToken,
    refreshToken: fields.refresh_token ?? '',
    expiresAt: endOfToken(fields),
    userId: sub ?? '',
    email: email ?? null,
  };
}

/** Notes that this tab sends the person to Google to sign in. */
export function noteOauthStart(): void {
  writeSessionJson(oauthStartedKey, Date.now());
}

/**
 * Whether this tab has lately sent the person to Google. Asking uses the note up.
 *
 * Without it, a link with somebody else's tokens would sign the person in to a stranger's account.
 */
export function tookFreshOauthStart(): boolean {
  const startedAt = Number(readSessionJson(oauthStartedKey));
  removeSessionKey(oauthStartedKey);
  return startedAt > 0 && Date.now() - startedAt < oauthPatienceMs;
}
