import { readStoredJson, storedKeys, writeStoredJson } from '#foundation/device-storage.ts';
import { mendShareState } from '#plan/intake/share-fields.ts';
import type { ShareState } from '#plan/sync/share-state.ts';

export const shareCacheKey = 'orvane.shares.v1';

/** Begins the keys of what the person did to shared things and the account does not have yet. */
export const unsentPrefix = 'orvane.shares.unsent.';

/** What the person wrote on shares and could not be saved there, until they have copied or dropped it. */
export const refusedWordsKey = 'orvane.shares.refused';

export function hasUnsentShares(): boolean {
  return storedKeys(unsentPrefix).length > 0;
}

/** What the device kept of the person's shares; nothing when it cannot be read. */
export function readSharesState(): ShareState | undefined {
  const state = readStoredJson<ShareState>(shareCacheKey);
  return state && mendShareState(state);
}

export function writeSharesState(state: ShareState): void {
  writeStoredJson(shareCacheKey, state);
}
