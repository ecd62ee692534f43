import { readStoredJson, removeStoredKey, storedKeys, writeStoredJson } from '#foundation/device-storage.ts';
import { mendShareState } from '#plan/intake/share-fields.ts';
import type { ShareState } from '#plan/sharing/share-state.ts';
import { RecentDatabase } from '#store/recent-changes.ts';

/** The storage key under which older builds kept everything about shares. */
export const oldSharesKey = 'orvane.shares.v1';

/**
 * Says whose shares are stored on the device, and notifies other tabs of changes. Deleted when the person signs out.
 */
export const sharesMarkKey = 'orvane.shares.known';

/** The start of the storage keys for changes of shared records that haven't been sent yet. */
export const unsentPrefix = 'orvane.shares.unsent.';

/**
 * Text that the person wrote on shares and that couldn't be saved there. Kept until they have copied or discarded it.
 */
export const refusedWordsKey = 'orvane.shares.refused';

/** Where on shares those texts were written. */
export const refusedPlacesKey = 'orvane.shares.refused.places';

export function hasUnsentShares(): boolean {
  return storedKeys(unsentPrefix).length > 0;
}

interface SharesMark {
  userId: string | null;
  /** Different each time, because browsers only notify other tabs if the stored value changes. */
  turn: string;
}

const openDatabase = () => new RecentDatabase('orvane.shares');
const stateKey = 'state';

/**
 * Stores what this device knows about shares. It is kept in a database, because it can be too much for `localStorage`.
 */
export class KnownShares {
  readonly #database = openDatabase();

  /** Reads the stored shares. Undefined if they can't be read, or if they belong to somebody who has signed out. */
  async read(): Promise<ShareState | undefined> {
    try {
      // Every write deletes this key, so if it exists, an older build has stored something since.
      const old = readStoredJson<ShareState>(oldSharesKey);
      if (old) return mendShareState(old);
      const mark = readStoredJson<SharesMark>(sharesMarkKey);
      const text = (await this.#database.readAll()).get(stateKey);
      const state: ShareState | undefined = text && JSON.parse(text);
      return state && state.userId === mark?.userId ? mendShareState(state) : undefined;
    } catch {
      return undefined;
    }
  }

  /** Starts writing, without waiting for the end. */
  write(state: ShareState): void {
    this.#database.write(stateKey, JSON.stringify(state));
    removeStoredKey(oldSharesKey);
    const mark: SharesMark = { userId: state.userId, turn: `${Date.now()}.${Math.random()}` };
    writeStoredJson(sharesMarkKey, mark);
  }
}

/** Deletes everything about shares from this device. For signing out. */
export function forgetShares(): void {
  const keys = [oldSharesKey, sharesMarkKey, refusedWordsKey, refusedPlacesKey];
  for (const key of [...keys, ...storedKeys(unsentPrefix)]) removeStoredKey(key);
  void openDatabase()
    .clear()
    .catch(() => {});
}
