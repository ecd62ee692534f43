const storeName = 'kv';

/** After so long a browser that has said nothing will not open its database in this visit. */
const patienceMs = 8_000;

/** Opens a database of texts by key, or gives none where there is no working one. */
export async function openTexts(name: string): Promise<IDBDatabase | undefined> {
  try {
    return await new Promise<IDBDatabase | undefined>((resolve) => {
      const opening = indexedDB.open(name, 1);
      const timer = setTimeout(() => {
        resolve(undefined);
        // Nobody is left to use it.
        opening.onsuccess = () => opening.result.close();
      }, patienceMs);
      const end = (database?: IDBDatabase) => {
        clearTimeout(timer);
        resolve(database);
      };
      opening.onupgradeneeded = () => opening.result.createObjectStore(storeName);
      opening.onsuccess = () => end(opening.result);
      opening.onerror = () => end();
      opening.onblocked = () => end();
    });
  } catch {
    return undefined;
  }
}

/** Opens the database that holds the plan. */
export const openPlanDatabase = (): Promise<IDBDatabase | undefined> => openTexts('orvane.plan');

/** Reads one text. */
export function readText(database: IDBDatabase, key: string): Promise<string | undefined> {
  return new Promise((resolve, reject) => {
    const reading = database.transaction(storeName).objectStore(storeName).get(key);
    reading.onsuccess = () => resolve(reading.result);
    reading.onerror = () => reject(reading.error);
  });
}

/** Changes stored texts: all of them or, when anything fails, none. */
export function changeTexts(database: IDBDatabase, change: (texts: IDBObjectStore) => void): Promise<void> {
  return new Promise((resolve, reject) => {
    const transaction = database.transaction(storeName, 'readwrite');
    transaction.oncomplete = () => resolve();
    transaction.onabort = () => reject(transaction.error ?? new Error('the save was cancelled'));
    change(transaction.objectStore(storeName));
  });
}

/** Changes texts for a page that may be gone in a moment: what is begun here is done by the browser. */
export function changeTextsAtOnce(database: IDBDatabase, change: (texts: IDBObjectStore) => void): void {
  // Relaxed: the system has it, which is enough for all but a power cut, and costs no wait for the disk.
  const transaction = database.transaction(storeName, 'readwrite', { durability: 'relaxed' });
  change(transaction.objectStore(storeName));
  transaction.commit();
}

/** Goes through all texts of a database. */
export function eachText(texts: IDBObjectStore, visit: (cursor: IDBCursorWithValue) => void): void {
  const walk = texts.openCursor();
  walk.onsuccess = () => {
    if (!walk.result) return;
    visit(walk.result);
    walk.result.continue();
  };
}
