import { readStoredJson, removeStoredKey, writeStoredJson } from '#foundation/device-storage.ts';

const storageKey = 'orvane.connectAsk.v1';
const validMs = 15 * 60_000;

/** The stored request of an AI app to be connected, with its time. */
interface StoredAsk {
  a?: string;
  at?: number;
}

let caught: string | undefined;

/**
 * Takes the request of an AI app out of the page's address and stores it. It is kept for fifteen minutes, because the
 * person may have to sign in on another page first.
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

/** The request that hasn't been answered yet, if there is one. */
export function pendingConnectAsk(): string | undefined {
  if (caught) return caught;
  const stored = readStoredJson<StoredAsk>(storageKey);
  if (!stored) return undefined;
  if (stored.a && stored.at && Date.now() - stored.at <= validMs) return stored.a;
  removeStoredKey(storageKey);
  return undefined;
}

/** Deletes the request after it was answered. */
export function clearPendingConnect(): void {
  caught = undefined;
  removeStoredKey(storageKey);
}
