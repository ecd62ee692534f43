import type { PlanDocument } from '#plan/document/plan-document.ts';
import { upgradePlan } from '#plan/upgrade/upgrade.ts';
import { changeTexts, openPlanDatabase, readText } from '#store/plan-database.ts';
import { readSyncMeta, type SyncMeta } from './sync-meta.ts';

// What the account had when this device was last in step with it. Whatever differs from it was changed since, on the
// side that differs; without it a merge has to go by the clocks of all devices. It is as large as the plan, so it lies
// beside it in the database.

/** How the plan on this device stands to the account. */
type Standing = Pick<SyncMeta, 'planId' | 'baseRev'>;

const prefix = 'account.';
const keyOf = ({ planId = '', baseRev }: Standing): string => `${prefix}${planId}.${baseRev}`;

/** Does something with the database; gives nothing where there is none or it fails. */
async function inDatabase<Result>(
  work: (database: IDBDatabase) => Promise<Result>,
): Promise<Result | undefined> {
  const database = await openPlanDatabase();
  try {
    return database && (await work(database));
  } catch {
    return undefined;
  } finally {
    database?.close();
  }
}

/** The account's plan at the revision that this device was last in step with; none when it is not known any more. */
export async function readSyncBase(standing: Standing): Promise<PlanDocument | undefined> {
  const text = await inDatabase((database) => readText(database, keyOf(standing)));
  return text === undefined ? undefined : upgradePlan(JSON.parse(text));
}

/** Whether it is known what the account had. */
export async function hasSyncBase(standing: Standing): Promise<boolean> {
  return (await inDatabase((database) => readText(database, keyOf(standing)))) !== undefined;
}

/**
 * Keeps the text of the plan that the account has at a revision, or will have once it has taken it. Those that this tab
 * and the device were in step with until now stay until that is so.
 */
export async function keepSyncBase(standing: Standing, rev: number, text: string): Promise<void> {
  const kept = [standing, readSyncMeta(), { ...standing, baseRev: rev }].map(keyOf);
  await inDatabase((database) =>
    changeTexts(database, (texts) => {
      const keys = texts.getAllKeys();
      keys.onsuccess = () => {
        for (const key of keys.result)
          if (String(key).startsWith(prefix) && !kept.includes(String(key))) texts.delete(key);
      };
      texts.put(text, keyOf({ ...standing, baseRev: rev }));
    }),
  );
}
