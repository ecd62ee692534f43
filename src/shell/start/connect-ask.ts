import { readStoredJson, removeStoredKey, writeStoredJson } from '#foundation/device-storage.ts';

const storageKey = 'orvane.connectAsk.v1';
const validMs = 15 * 60_000;

/** An AI app's wish to be connected, as it came, and when. */
interface StoredAsk {
  a?: string;
  at?: number;
}

let caught: string | undefined;

/**
 * Takes an AI app's wish to be connected out of the page's address. It is kept for a quarter of an hour, since the
 * person may have to sign in first, on another page.
 */
export function captureConnectAsk(): void {
  const address = new URL(location.href);
  const ask = address.searchParams.get('connect');
  if (!ask) return;
  caught = ask;
  writeStoredJson(storageKey, { a: ask, at: Date.now() } satisfies StoredAsk);
  address.searchParams.delete('connect');
  history.replaceState(history.state, '', address);
}

/** The wish that still waits for an answer, or none. */
export function pendingConnectAsk(): string | undefined {
  if (caught) return caught;
  const stored = readStoredJson<StoredAsk>(storageKey);
  if (!stored) return undefined;
  if (stored.a && stored.at && Date.now() - stored.at <= validMs) return stored.a;
  removeStoredKey(storageKey);
  return undefined;
}

/** Forgets the wish, once it was answered. */
export function clearPendingConnect(): void {
  caught = undefined;
  removeStoredKey(storageKey);
}
