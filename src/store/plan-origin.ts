import { changeLocalState, databaseFlag, newestLocalCopy, removeLocalAside } from './local-copy.ts';
import {
  changeStoredState,
  changeTexts,
  openPlanDatabase,
  putOriginText,
  readOriginText,
  removeAside,
  withSent,
} from './plan-database.ts';
import { type PlanOrigin, type StoredState, stateOf } from './stored-plan.ts';

// How the stored plan relates to the account's plan is kept next to it and written together with it. So even when the
// browser is killed, it stays known what was done on this device since both were the same.

/** Runs work on the database. Gives undefined where there is none, because the plan is then stored elsewhere. */
async function inDatabase<Result>(
  work: (database: IDBDatabase) => Promise<Result>,
): Promise<Result | undefined> {
  const database = await openPlanDatabase();
  // A database that is slow for once must not be taken for an empty one, even while the plan has to be stored
  // elsewhere.
  const isUsed = databaseFlag() === 'yes' || !newestLocalCopy();
  if (!database && isUsed) throw new Error('the database does not answer');
  try {
    return database && (await work(database));
  } finally {
    database?.close();
  }
}

/** Removes the unreadable texts that were set aside, when a person leaves this device. */
export async function forgetSetAside(): Promise<void> {
  removeLocalAside();
  await inDatabase(removeAside).catch(() => {});
}

/** The text of the account's plan that a plan is based on, if the device has it. */
export function textOfOrigin(planId: string | undefined, origin: PlanOrigin): Promise<string | undefined> {
  return inDatabase((database) => readOriginText(database, planId, origin));
}

/** Notes that a text is sent to the account, and keeps that text: the plan may have changed before the answer comes. */
export async function noteSent(planId: string | undefined, origin: PlanOrigin, text: string): Promise<void> {
  const keep = (state: StoredState, texts: IDBObjectStore): StoredState | undefined => {
    if (state.planId !== planId) return undefined;
    const next = withSent(state, origin);
    putOriginText(texts, next, origin, text);
    return next;
  };
  const local = newestLocalCopy();
  if (!local) return inDatabase((database) => changeStoredState(database, keep));
  // Only the database has room for the text.
  await inDatabase((database) => changeTexts(database, (texts) => void keep(stateOf(local), texts)));
  changeLocalState((state) => (state.planId === planId ? withSent(state, origin) : undefined));
}

/** Notes that the account has taken what was sent. */
export async function noteAccepted(planId: string | undefined, origin: PlanOrigin): Promise<void> {
  const accept = (state: StoredState): StoredState | undefined => {
    if (state.planId !== planId || (state.origin?.rev ?? 0) >= origin.rev) return undefined;
    return { ...state, origin, sent: undefined, isAhead: state.mark !== origin.mark };
  };
  if (newestLocalCopy()) changeLocalState(accept);
  else await inDatabase((database) => changeStoredState(database, accept));
}
