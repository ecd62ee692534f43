import type { PlanDocument } from '#plan/document/plan-document.ts';
import { upgradePlan } from '#plan/upgrade/upgrade.ts';
import { hasText, openPlanDatabase, readText } from '#store/plan-database.ts';
import { putSyncBase, type SyncBasePlace, syncBasePrefix } from './sync-base-place.ts';
import { readSyncMeta, type SyncMeta } from './sync-meta.ts';

// What the account had when this device was last in step with it. Whatever differs from it was changed since, on the
// side that differs; without it a merge has to go by the clocks of all devices. It is as large as the plan, so it lies
// beside it in the database.

/** How the plan on this device stands to the account. */
export type Standing = Pick<SyncMeta, 'planId' | 'baseRev'>;

const keyOf = ({ planId = '', baseRev }: Standing): string => `${syncBasePrefix}${planId}.${baseRev}`;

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
  return (await inDatabase((database) => hasText(database, keyOf(standing)))) ?? false;
}

/**
 * Where the text for a revision is kept. Those that this tab and the device were in step with until now stay until the
 * device is in step with the new one.
 */
export function syncBasePlace(standing: Standing, rev: number): SyncBasePlace {
  return {
    key: keyOf({ ...standing, baseRev: rev }),
    kept: [standing, readSyncMeta()].map(keyOf),
  };
}

/** Keeps the text of the plan that the account has at a revision, or will have once it has taken it. */
export async function keepSyncBase(standing: Standing, rev: number, text: string): Promise<void> {
  await inDatabase((database) => putSyncBase(database, syncBasePlace(standing, rev), text));
}
