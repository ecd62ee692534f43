import { readSessionJson, removeSessionKey, writeSessionJson } from '#foundation/device-storage.ts';

const key = 'orvane.after-signin';
/**
 * Whether the person is leaving this page to sign in on another one. Until the page is loaded again, they haven't come
 * back.
 */
let isLeaving = false;

/** Stores the current page, so that it is opened after the person has signed in. */
function returnHereAfterSignIn(): void {
  writeSessionJson(key, location.hash);
}

/**
 * Stores the current page if it shows something that others share, so that the link still works after the person has
 * signed in.
 */
export function returnToShareAfterSignIn(): void {
  if (location.hash.startsWith('#shared')) returnHereAfterSignIn();
}

/** Stores the current page before the person leaves to sign in on another one. */
export function leaveToSignIn(): void {
  isLeaving = true;
  returnHereAfterSignIn();
}

/** Returns the stored page once, after the person has signed in. */
export function takeReturnPage(): string | undefined {
  if (isLeaving) return undefined;
  const hash = readSessionJson<string>(key);
  if (hash !== undefined) removeSessionKey(key);
  return hash;
}
