import { base64UrlText } from '#foundation/base64-url.ts';
import {
  readSessionJson,
  readStoredJson,
  removeSessionKey,
  writeSessionJson,
} from '#foundation/device-storage.ts';

/** The signed-in session, which is needed for requests to the backend. */
export interface Session {
  accessToken: string;
  /** Used for getting the next access token. Can be empty. */
  refreshToken: string;
  /** When the access token expires, in seconds since 1970. */
  expiresAt: number;
  userId: string;
  email: string | null;
  /** By how many seconds the clock of this device was ahead of the account's when the token came. */
  clockAhead?: number;
}

/** The storage key of the session, which all tabs share. */
export const sessionKey = 'orvane.session.v1';
const oauthStartedKey = 'orvane.oauth.started';
const oauthPatienceMs = 30 * 60_000;
/** How long tokens last, in seconds. */
export const defaultLifetime = 3600;
/** A token that expires sooner than this is renewed before it is used. */
const freshForSeconds = 60;

/** The session in the browser's storage. */
export function storedSession(): Session | undefined {
  return readStoredJson<Session>(sessionKey);
}

/** The current time in whole seconds, as used in sessions. */
export function nowInSeconds(): number {
  return Math.floor(Date.now() / 1000);
}

/** Whether the access token is still valid for a while. */
export function isFresh({ expiresAt }: Session): boolean {
  return expiresAt > nowInSeconds() + freshForSeconds;
}

/**
 * The content of a token. Its signature isn't checked, so it can be used for names, but never for deciding on rights.
 */
export interface TokenPayload {
  sub?: string;
  email?: string;
  /** The level of the session: "aal2" after the second step. */
  aal?: string;
}

/** Reads the content of a token. Empty if it isn't valid. */
export function tokenPayload(token: string): TokenPayload {
  try {
    return Object(JSON.parse(base64UrlText(token.split('.')[1] ?? '')));
  } catch {
    return {};
  }
}

/** The level of the session that a token belongs to. */
export function tokenAssuranceLevel(token: string): string {
  return String(tokenPayload(token).aal ?? 'aal1');
}

/** The backend's answer to a successful sign-in. */
export interface AuthAnswer {
  access_token?: unknown;
  refresh_token?: unknown;
  expires_at?: unknown;
  expires_in?: unknown;
  user?: { id?: unknown; email?: string | null };
}

/**
 * When a new token expires.
 *
 * The backend gives the time of its own clock. If this device's clock is slow, the token would seem to be valid for
 * hours after it has expired. If it is fast, the token would seem to have expired before it was used. So the remaining
 * time is used if the two don't match.
 */
function endOfToken({ expires_at, expires_in }: Pick<AuthAnswer, 'expires_at' | 'expires_in'>): number {
  const now = nowInSeconds();
  const end = now + (Number(expires_in) || defaultLifetime);
  const told = Number(expires_at);
  return told > now + freshForSeconds ? Math.min(told, end) : end;
}

/** The account's time is when a new token begins. */
function clockAheadOf({ expires_at, expires_in }: AuthAnswer): { clockAhead?: number } {
  const begins = Number(expires_at) - Number(expires_in);
  return begins > 0 ? { clockAhead: nowInSeconds() - begins } : {};
}

/** Reads the session from an answer. Missing fields stay empty. */
export function sessionFromAuth(answer: AuthAnswer): Session {
  return {
    accessToken: String(answer.access_token ?? ''),
    refreshToken: String(answer.refresh_token ?? ''),
    expiresAt: endOfToken(answer),
    userId: String(answer.user?.id ?? ''),
    email: answer.user?.email ?? null,
    ...clockAheadOf(answer),
  };
}

/**
 * Completes the missing fields of a session from its token and from the previous session. Undefined if the user is
 * still unknown.
 */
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

/** Whether the page's address contains a session from signing in with Google. */
export function comesWithSession(): boolean {
  return globalThis.location?.hash.includes('access_token') ?? false;
}

/** Takes the session from the page's address after signing in with Google, and removes it from there. */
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
    ...clockAheadOf(fields),
  };
}

/** Whether the person is on the way from this page to Google. */
let isLeavingForGoogle = false;

/** Records that this tab sends the person to Google to sign in. */
export function noteOauthStart(): void {
  isLeavingForGoogle = true;
  writeSessionJson(oauthStartedKey, Date.now());
}

/**
 * Removes the record, because the person has come back without signing in. On a slow connection, the application may
 * also start while the person is just leaving. Then the record is still needed.
 */
export function forgetOauthStart(): void {
  if (!isLeavingForGoogle) removeSessionKey(oauthStartedKey);
}

/**
 * Whether this tab has recently sent the person to Google. Each record can only be used once.
 *
 * This check is needed because a link could otherwise contain tokens of a stranger, and sign the person in to the
 * stranger's account.
 */
export function tookFreshOauthStart(): boolean {
  const startedAt = Number(readSessionJson(oauthStartedKey));
  removeSessionKey(oauthStartedKey);
  return startedAt > 0 && Date.now() - startedAt < oauthPatienceMs;
}
