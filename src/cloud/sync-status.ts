import { clockTextOfMoment } from '#foundation/dates.ts';
import type { SyncMeta } from './sync-meta.ts';

/** How syncing with the account stands: "off" in a build without a backend, "conflict" while a merge is to be written. */
export type SyncState = 'off' | 'signed-out' | 'syncing' | 'synced' | 'offline' | 'conflict' | 'error';

/** What the person reads about the state. */
export function statusText(state: SyncState, { lastSyncedAt }: SyncMeta, lastError: string): string {
  const last = lastSyncedAt && clockTextOfMoment(lastSyncedAt);
  switch (state) {
    case 'off':
      return 'Not connected. This browser is the only copy of everything here.';
    case 'signed-out':
      return /signed out/i.test(lastError) ? lastError : 'Sign in and your plan follows you to your phone.';
    case 'syncing':
      return 'Saving to your account…';
    case 'synced':
      return last ? `Everything saved · ${last}` : 'Everything saved';
    case 'offline':
      return last
        ? `Saved on this device. Last reached your account at ${last}.`
        : 'Saved on this device. Cannot reach your account yet.';
    case 'conflict':
      return 'Another device had changes too. Theirs is showing; yours is kept.';
    case 'error':
      return lastError ? `Sync stopped: ${lastError}` : 'Sync stopped.';
  }
}
