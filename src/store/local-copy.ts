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

/** Does something with local storage that may fail without harm. */
function tryLocally<Result>(work: () => Result): Result | undefined {
  try {
    return work();
  } catch {
    // Storage is full or switched off.
    return undefined;
  }
}

/** What lies in local storage; fails when that can't be read. */
export function readLocalCopy(): StoredPlan | undefined {
  const text = localStorage.getItem(planKey);
  if (text === null) return undefined;
  const state = tryLocally(() => JSON.parse(localStorage.getItem(stateKey) ?? 'null') as StoredState | null);
  return { text, state: state ?? undefined };
}

/** The copy in local storage when it is newer than what the database holds. */
export function newestLocalCopy(): StoredPlan | undefined {
  return tryLocally(() => (localStorage.getItem(markerKey) === null ? undefined : readLocalCopy()));
}

/** Writes the plan to local storage, at the cost of the copies that account sync has kept there. */
export function writeLocalCopy({ text, state }: KnownText): void {
  const before = copyKeys.map((key) => [key, localStorage.getItem(key)] as const);
  const write = () => {
    // A killed browser may have kept only some of this, which must not pass for the newest.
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

/** Changes what is known of the copy in local storage; `change` gives nothing where that is to stay as it is. */
export function changeLocalState(change: (state: StoredState) => StoredState | undefined): void {
  const local = newestLocalCopy();
  const next = local && change(stateOf(local));
  if (next) localStorage.setItem(stateKey, JSON.stringify(next));
}

function removeLocalCopy(): void {
  for (const key of copyKeys) localStorage.removeItem(key);
}

/** Notes that the plan lies in the database, and removes the copy that it has outlived. */
export function noteInDatabase(): void {
  tryLocally(() => {
    removeLocalCopy();
    localStorage.setItem(databaseFlagKey, 'yes');
  });
}

/**
 * Whether the database holds the plan: "yes" after a good save, "no" when the person chose to go on without it.
 *
 * A database that can't be read looks like a first visit otherwise, and the new plan would take the place of the
 * real one.
 */
export function databaseFlag(): string | null {
  return tryLocally(() => localStorage.getItem(databaseFlagKey)) ?? null;
}

/** Notes that the person goes on without what the database may hold. */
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
    // First, because there may be no room for two of them.
    localStorage.removeItem(planKey);
    try {
      localStorage.setItem(asidePrefix + Date.now(), text);
    } catch {
      localStorage.setItem(planKey, text);
    }
  });
}
