const storeName = 'kv';

/** Opens the database of stored texts, or gives none where there is no working one. */
export async function openPlanDatabase(): Promise<IDBDatabase | undefined> {
  try {
    return await new Promise<IDBDatabase | undefined>((resolve) => {
      const opening = indexedDB.open('orvane.plan', 1);
      opening.onupgradeneeded = () => opening.result.createObjectStore(storeName);
      opening.onsuccess = () => resolve(opening.result);
      opening.onerror = () => resolve(undefined);
      opening.onblocked = () => resolve(undefined);
    });
  } catch {
    return undefined;
  }
}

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
