import { readSessionJson, removeSessionKey, writeSessionJson } from '#foundation/device-storage.ts';

const key = 'orvane.after-signin';
/** Whether this page is being left to sign in elsewhere. Until it has started again, nobody has come back to it. */
let isLeaving = false;

/** Brings the person back to the page that they are on, once they have signed in. */
function returnHereAfterSignIn(): void {
  writeSessionJson(key, location.hash);
}

/** Brings whoever was led here to something shared with them back to it, once they have signed in. */
export function returnToShareAfterSignIn(): void {
  if (location.hash.startsWith('#shared')) returnHereAfterSignIn();
}

/** Brings the person back to the page that they are on, once they have been elsewhere to sign in. */
export function leaveToSignIn(): void {
  isLeaving = true;
  returnHereAfterSignIn();
}

/** The page to which somebody who has just signed in is to come back, told once. */
export function takeReturnPage(): string | undefined {
  if (isLeaving) return undefined;
  const hash = readSessionJson<string>(key);
  if (hash !== undefined) removeSessionKey(key);
  return hash;
}
