import { changeTexts } from '#store/plan-database.ts';

/** Every key under which it is kept what the account had begins so. */
export const syncBasePrefix = 'account.';

/** Where in the database it is kept what the account has. */
export interface SyncBasePlace {
  key: string;
  /** What else stays there. */
  kept: readonly string[];
}

/** Keeps the text of the plan that the account has, or will have once it has taken it. */
export function putSyncBase(
  database: IDBDatabase,
  { key, kept }: SyncBasePlace,
  text: string,
): Promise<void> {
  return changeTexts(database, (texts) => {
    const keys = texts.getAllKeys();
    keys.onsuccess = () => {
      for (const known of keys.result.map(String))
        if (known.startsWith(syncBasePrefix) && known !== key && !kept.includes(known)) texts.delete(known);
    };
    texts.put(text, key);
  });
}
