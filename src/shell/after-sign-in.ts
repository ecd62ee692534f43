import { readSessionJson, removeSessionKey, writeSessionJson } from '#foundation/device-storage.ts';

const key = 'orvane.after-signin';

/** Brings the person back to the page that they are on, once they have signed in. */
export function returnHereAfterSignIn(): void {
  writeSessionJson(key, location.hash);
}

/** The page to which somebody who has just signed in is to come back, told once. */
export function takeReturnPage(): string | undefined {
  const hash = readSessionJson<string>(key);
  if (hash !== undefined) removeSessionKey(key);
  return hash;
}
