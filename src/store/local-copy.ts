import { removeStoredKey, storedKeys } from '#foundation/device-storage.ts';
import { type KnownText, type StoredPlan, type StoredState, stateOf } from './stored-plan.ts';

// Where the browser has no working database, the plan is kept in local storage, which takes some 5 MB.

const planKey = 'orvane.data.v1';
const stateKey = `${planKey}.state`;
/** Present while the copy in local storage is newer than the one in the database. */
const markerKey = `${planKey}.inLocalStorage`;
const copyKeys = [planKey, stateKey, markerKey] as const;
const databaseFlagKey = `${planKey}.inDatabase`;
const keptCopyPrefix = `${planKey}.kept.`;
const asidePrefix = `${planKey}.unreadable.`;

/** Tries something with local storage that does no harm when it fails; it then gives nothing. */
function tryLocally<Result>(work: () => Result): Result | undefined {
  try {
    return work();
  } catch {
    // Storage is full or switched off.
    return undefined;
  }
}

/** The copy in local storage. Throws when local storage can't be read. */
export function readLocalCopy(): StoredPlan | undefined {
  const text = localStorage.getItem(planKey);
  if (text === null) return undefined;
  const state = tryLocally(() => JSON.parse(localStorage.getItem(stateKey) ?? 'null') as StoredState | null);
  return { text, state: state ?? undefined };
}

/** The copy in local storage, but only if it is newer than the one in the database. */
export function newestLocalCopy(): StoredPlan | undefined {
  return tryLocally(() => (localStorage.getItem(markerKey) === null ? undefined : readLocalCopy()));
}

/** Writes the plan to local storage. If there is no room, the copies that account sync keeps there are removed. */
export function writeLocalCopy({ text, state }: KnownText): void {
  const before = copyKeys.map((key) => [key, localStorage.getItem(key)] as const);
  const write = () => {
    // A browser that is killed may keep only part of these writes, and a partial copy must not count as the newest.
    localStorage.removeItem(markerKey);
    localStorage.setItem(planKey, text);
    localStorage.setItem(stateKey, JSON.stringify(state));
    localStorage.setItem(markerKey, new Date().toISOString());
  };
  try {
    try {
      write();
    } catch (error) {
      const kept = storedKeys(keptCopyPrefix);
      if (kept.length === 0) throw error;
      for (const key of kept) localStorage.removeItem(key);
      write();
    }
  } catch (error) {
    for (const [key, value] of before) {
      tryLocally(() => (value === null ? localStorage.removeItem(key) : localStorage.setItem(key, value)));
    }
    throw error;
  }
}

/** Changes the state stored with the copy in local storage; nothing is written when `change` gives undefined. */
export function changeLocalState(change: (state: StoredState) => StoredState | undefined): void {
  const local = newestLocalCopy();
  const next = local && change(stateOf(local));
  if (next) localStorage.setItem(stateKey, JSON.stringify(next));
}

function removeLocalCopy(): void {
  for (const key of copyKeys) localStorage.removeItem(key);
}

/** Notes that the database holds the plan, and removes the outdated copy from local storage. */
export function noteInDatabase(): void {
  tryLocally(() => {
    removeLocalCopy();
    localStorage.setItem(databaseFlagKey, 'yes');
  });
}

/**
 * Whether the database holds the plan: "yes" after a good save, "no" when the person chose to go on without it.
 *
 * Without this flag, a database that can't be read would look like a first visit, and a new plan would replace the real
 * one.
 */
export function databaseFlag(): string | null {
  return tryLocally(() => localStorage.getItem(databaseFlagKey)) ?? null;
}

/** Notes that the person chose to go on without what the database may hold. */
export function giveUpDatabase(): void {
  tryLocally(() => localStorage.setItem(databaseFlagKey, 'no'));
}

/** Forgets that there was a plan. */
export function forgetPlan(): void {
  tryLocally(() => {
    removeLocalCopy();
    localStorage.removeItem(databaseFlagKey);
  });
}

/** Forgets whether the database holds the plan. */
export function forgetDatabaseFlag(): void {
  tryLocally(() => localStorage.removeItem(databaseFlagKey));
}

/** Removes the texts that were set aside. */
export function removeLocalAside(): void {
  for (const key of storedKeys(asidePrefix)) removeStoredKey(key);
}

/** Sets an unreadable text aside, so that it is not taken for the plan any more. */
export function setLocalCopyAside(text: string): void {
  tryLocally(() => {
    // Removed first, because there may be no room for both.
    localStorage.removeItem(planKey);
    try {
      localStorage.setItem(asidePrefix + Date.now(), text);
    } catch {
      localStorage.setItem(planKey, text);
    }
  });
}
