import { readStoredJson, writeStoredJson } from '#foundation/device-storage.ts';
import type { ShareState } from '#plan/sync/share-state.ts';

export const shareCacheKey = 'orvane.shares.v1';

/** What the device kept of the person's shares; nothing when it cannot be read. */
export function readSharesState(): ShareState | undefined {
  return readStoredJson<ShareState>(shareCacheKey);
}

export function writeSharesState(state: ShareState): void {
  writeStoredJson(shareCacheKey, state);
}
