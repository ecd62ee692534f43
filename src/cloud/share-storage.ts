import { readStoredJson, removeStoredKey, storedKeys, writeStoredJson } from '#foundation/device-storage.ts';
import { mendShareState } from '#plan/intake/share-fields.ts';
import type { ShareState } from '#plan/sync/share-state.ts';
import { RecentDatabase } from '#store/recent-list.ts';

/** Where earlier builds kept all that they knew of shares. */
export const oldSharesKey = 'orvane.shares.v1';

/** Tells whose shares the device knows, and tabs of each other's news. It goes when the person signs out. */
export const sharesMarkKey = 'orvane.shares.known';

/** Begins the keys of what the person did to shared things and the account does not have yet. */
export const unsentPrefix = 'orvane.shares.unsent.';

/** What the person wrote on shares and could not be saved there, until they have copied or dropped it. */
export const refusedWordsKey = 'orvane.shares.refused';

export function hasUnsentShares(): boolean {
  return storedKeys(unsentPrefix).length > 0;
}

interface SharesMark {
  userId: string | null;
  /** Never the same twice, or other tabs would not hear of it. */
  turn: string;
}

const openDatabase = () => new RecentDatabase('orvane.shares');
const stateKey = 'state';

/** Keeps what this device knows of shares. That can be more than the small storage has room for. */
export class KnownShares {
  readonly #database = openDatabase();

  /** What the device knows; nothing when it cannot be read, or was of somebody who has left. */
  async read(): Promise<ShareState | undefined> {
    try {
      // Each write removes it: where it is there, an earlier build was here last.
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

  /** Begins to write and does not wait. */
  write(state: ShareState): void {
    this.#database.write(stateKey, JSON.stringify(state));
    removeStoredKey(oldSharesKey);
    const mark: SharesMark = { userId: state.userId, turn: `${Date.now()}.${Math.random()}` };
    writeStoredJson(sharesMarkKey, mark);
  }
}

/** Removes what the device knows of shares, for whoever leaves it. */
export function forgetShares(): void {
  for (const key of [oldSharesKey, sharesMarkKey, refusedWordsKey, ...storedKeys(unsentPrefix)]) {
    removeStoredKey(key);
  }
  void openDatabase()
    .clear()
    .catch(() => {});
}
