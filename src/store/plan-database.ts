import {
  belongsToText,
  type KnownText,
  type PlanMark,
  type PlanOrigin,
  type StoredPlan,
  type StoredState,
} from './stored-plan.ts';

const storeName = 'kv';

/** In milliseconds: a browser that has not answered for this long will not open its database during this visit. */
const patienceMs = 8_000;
/** The time is counted in steps, because no answer can arrive while the page is busy or the device sleeps. */
const patienceStepMs = 500;

/**
 * Opens a database of texts by key, or gives none when no database works. `store` names its object store, if that holds
 * something other than texts. A database that does not answer may still hold something; `onSilence` is called then.
 */
export async function openTexts(
  name: string,
  store = storeName,
  onSilence?: () => void,
): Promise<IDBDatabase | undefined> {
  try {
    return await new Promise<IDBDatabase | undefined>((resolve) => {
      const opening = indexedDB.open(name, 1);
      let waitedMs = 0;
      const timer = setInterval(() => {
        waitedMs += patienceStepMs;
        if (waitedMs < patienceMs) return;
        clearInterval(timer);
        onSilence?.();
        resolve(undefined);
        // The caller has given up waiting, so nobody would use it.
        opening.onsuccess = () => opening.result.close();
      }, patienceStepMs);
      const end = (database?: IDBDatabase) => {
        clearInterval(timer);
        resolve(database);
      };
      opening.onupgradeneeded = () => opening.result.createObjectStore(store);
      opening.onsuccess = () => end(opening.result);
      opening.onerror = () => end();
      opening.onblocked = () => end();
    });
  } catch {
    return undefined;
  }
}

const planKey = 'data';
/** The key, next to the plan, of what is known of its text. */
const stateKey = 'state';
const asidePrefix = 'unreadable.';
const asideKey = () => asidePrefix + Date.now();

/** Opens the database that holds the plan. */
export const openPlanDatabase = (onSilence?: () => void): Promise<IDBDatabase | undefined> =>
  openTexts('orvane.plan', storeName, onSilence);

/** Longer than the largest plan takes on the slowest phone. */
const transactionMs = 30_000;
/** The longest time until a page has heard that a transaction has finished. */
const newsMs = 5_000;

/** Waits until a transaction has finished. One that hangs is aborted after a while, and fails like others do. */
function endOf(transaction: IDBTransaction): Promise<void> {
  return new Promise((resolve, reject) => {
    const fail = () => reject(new Error('the database does not answer'));
    const timer = setTimeout(() => {
      try {
        transaction.abort();
      } catch {
        // After a sleep of the device, the time is over before the page is told that the transaction has finished. But
        // when the browser has lost the connection, nothing more is told.
        setTimeout(fail, newsMs);
        return;
      }
      fail();
    }, transactionMs);
    transaction.oncomplete = () => {
      clearTimeout(timer);
      resolve();
    };
    transaction.onabort = () => {
      clearTimeout(timer);
      reject(transaction.error ?? new Error('the save was cancelled'));
    };
  });
}

/** Reads one text. */
async function readText(database: IDBDatabase, key: string): Promise<string | undefined> {
  const transaction = database.transaction(storeName);
  const reading = transaction.objectStore(storeName).get(key);
  await endOf(transaction);
  return reading.result;
}

/** Changes stored texts: all of them or, when anything fails, none. */
export async function changeTexts(
  database: IDBDatabase,
  change: (texts: IDBObjectStore) => void,
): Promise<void> {
  const transaction = database.transaction(storeName, 'readwrite');
  change(transaction.objectStore(storeName));
  await endOf(transaction);
}

/**
 * Changes texts without waiting for the end. If the page is closed in the next moment, the browser usually finishes
 * what was begun here.
 */
export function changeTextsAtOnce(database: IDBDatabase, change: (texts: IDBObjectStore) => void): void {
  // Relaxed: the write survives everything but a power cut, and does not wait for the disk.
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

const storedIn = (text: string | undefined, state: string | undefined): StoredPlan | undefined =>
  text === undefined ? undefined : { text, state: stateIn(state) };

/** Reads the stored plan. */
export async function readStoredPlan(database: IDBDatabase): Promise<StoredPlan | undefined> {
  const transaction = database.transaction(storeName);
  const texts = transaction.objectStore(storeName);
  const [text, state] = [texts.get(planKey), texts.get(stateKey)];
  await endOf(transaction);
  return storedIn(text.result, state.result);
}

/**
 * Changes the stored plan in one transaction, so that nobody else stores anything between the reading and the writing.
 * Nothing is stored when `change` gives undefined or throws; what it throws is passed on.
 */
export async function changeStoredPlan(
  database: IDBDatabase,
  change: (stored: StoredPlan | undefined) => KnownText | undefined,
): Promise<void> {
  let failure: { error: unknown } | undefined;
  const changed = changeTexts(database, (texts) => {
    const state = texts.get(stateKey);
    const text = texts.get(planKey);
    text.onsuccess = () => {
      try {
        const next = change(storedIn(text.result, state.result));
        if (next) putStoredPlan(texts, next);
      } catch (error) {
        failure ??= { error };
        // Storing also fails when the transaction is already over.
        try {
          texts.transaction.abort();
        } catch {}
      }
    };
  });
  await changed.catch((error) => {
    throw failure ? failure.error : error;
  });
}

const stateIn = (stored: string | undefined): StoredState | undefined =>
  stored === undefined ? undefined : JSON.parse(stored);

/** Reads what is known of the stored text, without the text itself. */
export async function readStoredState(database: IDBDatabase): Promise<StoredState | undefined> {
  return stateIn(await readText(database, stateKey));
}

/** Changes what is known of the stored text; nothing is written when `change` gives undefined. */
export function changeStoredState(
  database: IDBDatabase,
  change: (state: StoredState, texts: IDBObjectStore) => StoredState | undefined,
): Promise<void> {
  return changeTexts(database, (texts) => {
    const known = texts.get(stateKey);
    known.onsuccess = () => {
      const state = stateIn(known.result);
      const next = state && change(state, texts);
      if (next) texts.put(JSON.stringify(next), stateKey);
    };
  });
}

/** Adds to what is known of the stored text, as long as the same text is still stored. */
export function noteOfStoredPlan(
  database: IDBDatabase,
  mark: PlanMark,
  note: Partial<StoredState>,
): Promise<void> {
  return changeStoredState(database, (state) => (state.mark === mark ? { ...state, ...note } : undefined));
}

const originPrefix = 'account.';

/** The key under which the text of an origin is stored. */
const originKey = (planId = '', { rev, at = '' }: PlanOrigin): string =>
  `${originPrefix}${planId}.${rev}.${at}`;

/** Reads the text of a plan's origin. */
export const readOriginText = (
  database: IDBDatabase,
  planId: string | undefined,
  origin: PlanOrigin,
): Promise<string | undefined> => readText(database, originKey(planId, origin));

/** A state with one more text that was sent to the account and may become the origin. */
export const withSent = (state: StoredState, origin: PlanOrigin): StoredState => ({
  ...state,
  sent: [...(state.sent ?? []), origin],
});

/** Notes that the stored text is sent to the account, and returns it; undefined when another text is stored by now. */
export async function noteSentPlan(database: IDBDatabase, origin: PlanOrigin): Promise<string | undefined> {
  let text: string | undefined;
  await changeStoredState(database, (state, texts) => {
    if (state.mark !== origin.mark) return undefined;
    const next = withSent(state, origin);
    const reading = texts.get(planKey);
    reading.onsuccess = () => {
      const stored: string | undefined = reading.result;
      if (stored === undefined || !belongsToText(state, stored)) return;
      text = stored;
      putOriginText(texts, next, origin, stored);
    };
    return next;
  });
  return text;
}

/** Stores the text of an origin, and removes those of other origins that the plan can no longer go back to. */
export function putOriginText(
  texts: IDBObjectStore,
  { planId, origin, sent = [] }: Pick<StoredState, 'planId' | 'origin' | 'sent'>,
  of: PlanOrigin,
  text: string,
): void {
  const kept = [of, ...(origin ? [origin] : []), ...sent].map((one) => originKey(planId, one));
  removeKeys(texts, (key) => key.startsWith(originPrefix) && !kept.includes(key));
  texts.put(text, originKey(planId, of));
}

/** Removes the texts that were set aside. */
export function removeAside(database: IDBDatabase): Promise<void> {
  return changeTexts(database, (texts) => removeKeys(texts, (key) => key.startsWith(asidePrefix)));
}

function removeKeys(texts: IDBObjectStore, isGone: (key: string) => boolean): void {
  const keys = texts.getAllKeys();
  keys.onsuccess = () => {
    for (const key of keys.result) if (isGone(String(key))) texts.delete(key);
  };
}

/** Removes the stored plan; with `aside` its text is kept under another name. */
export function removeStoredPlan(database: IDBDatabase, aside?: string): Promise<void> {
  return changeTexts(database, (texts) => {
    if (aside !== undefined) texts.put(aside, asideKey());
    texts.delete(planKey);
    texts.delete(stateKey);
  });
}

function putStoredPlan(texts: IDBObjectStore, { text, state, originText, aside }: KnownText): void {
  if (aside !== undefined) texts.put(aside, asideKey());
  texts.put(text, planKey);
  texts.put(JSON.stringify(state), stateKey);
  if (originText !== undefined && state.origin) putOriginText(texts, state, state.origin, originText);
}
