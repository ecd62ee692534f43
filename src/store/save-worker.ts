import { answerRequests } from '#foundation/worker-link.ts';
import { changeStoredPlan, noteOfStoredPlan, openPlanDatabase } from './plan-database.ts';
import { type PlanSave, type ReadPlan, type SaveAnswer, saveChanges, saveWhole } from './stored-plan.ts';

// Runs in a worker of its own: reading and writing the whole plan would hold up the page.

/** What a page asks of the worker. */
export interface SaveRequest {
  save: PlanSave;
  /** The text of the whole plan, after an answer that it is needed. */
  whole?: string;
}

/** Asked once nothing was saved for a while. */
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
 * Notes for the next start whether a build would find anything to mend in the stored plan. That is tried out, because
 * what an operation leaves behind is not always what the upgrade wants.
 */
async function lookAhead({ build }: LookAhead): Promise<void> {
  if (!database || !read) return;
  const { mark, plan } = read;
  // The upgrade changes it.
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
