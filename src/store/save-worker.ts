import { answerRequests } from '#foundation/worker-link.ts';
import { changeStoredPlan, openPlanDatabase } from './plan-database.ts';
import { type PlanSave, type ReadPlan, type SaveAnswer, saveChanges, saveWhole } from './stored-plan.ts';

// Runs in a worker of its own: reading and writing the whole plan would hold up the page.

/** What a page asks of the worker. */
export interface SaveRequest {
  save: PlanSave;
  /** The text of the whole plan, after an answer that it is needed. */
  whole?: string;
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

answerRequests(async (request: SaveRequest) => {
  try {
    return await save(request);
  } catch (error) {
    // The next connection may work.
    database?.close();
    database = undefined;
    throw error;
  }
});
