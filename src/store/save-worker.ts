import { answerRequests } from '#foundation/worker-link.ts';
import { changeStoredPlan, noteOfStoredPlan, openPlanDatabase } from './plan-database.ts';
import { type PlanSave, type ReadPlan, type SaveAnswer, saveChanges, saveWhole } from './stored-plan.ts';

// Runs in a worker, because reading and writing the whole plan would block the page.

/** What a page asks of the worker. */
export interface SaveRequest {
  save: PlanSave;
  /** The text of the whole plan. It is sent only after the worker has answered that it needs it. */
  whole?: string;
}

/** Asks for a check of the stored plan, once nothing was saved for a while. */
export interface LookAhead {
  build: string;
}

let database: IDBDatabase | undefined;
/** The plan that was stored last, so that it need not be read again. */
let read: ReadPlan | undefined;

async function save({ save, whole }: SaveRequest): Promise<SaveAnswer> {
  database ??= await openPlanDatabase();
  if (!database) throw new Error('there is no database');
  let made: ReturnType<typeof saveChanges> | undefined;
  await changeStoredPlan(database, (stored) => {
    made = whole === undefined ? saveChanges(stored, save, read) : saveWhole(stored, save, whole);
    return made.store;
  });
  if (!made) throw new Error('the database did not answer');
  if (made.store) ({ read } = made);
  return made.answer;
}

/**
 * Notes for the next start whether a build would find anything to mend in the stored plan. To find out, the upgrade is
 * tried: operations can leave something behind that the upgrade would still change.
 */
async function lookAhead({ build }: LookAhead): Promise<void> {
  if (!database || !read) return;
  const { mark, plan } = read;
  // The upgrade changes this plan, so it can't be used for the next save.
  read = undefined;
  const text = JSON.stringify(plan);
  const { upgradePlan } = await import('#plan/upgrade/upgrade.ts');
  if (JSON.stringify(upgradePlan(plan)) === text)
    await noteOfStoredPlan(database, mark, { currentFor: build });
}

answerRequests(async (request: SaveRequest | LookAhead): Promise<SaveAnswer | undefined> => {
  try {
    if ('save' in request) return await save(request);
    await lookAhead(request);
    return undefined;
  } catch (error) {
    // The next connection may work.
    database?.close();
    database = undefined;
    throw error;
  }
});
