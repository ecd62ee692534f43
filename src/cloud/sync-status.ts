import { clockTextOfMoment } from '#foundation/dates.ts';
import type { SyncMeta } from './sync-meta.ts';

/**
 * The state of syncing with the account. "off" means that the build has no backend, and "conflict" that a merged plan
 * still has to be written.
 */
export type SyncState = 'off' | 'signed-out' | 'syncing' | 'synced' | 'offline' | 'conflict' | 'error';

/** The text for the person that describes the state. */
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
