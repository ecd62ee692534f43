import type { PlanDocument } from '#plan/document/plan-document.ts';
import { upgradePlan } from '#plan/upgrade/upgrade.ts';
import { changeTexts, hasText, openPlanDatabase, readText } from '#store/plan-database.ts';
import { putSyncBase, type SyncBasePlace, syncBasePrefix } from './sync-base-place.ts';
import { readSyncMeta, type SyncMeta, type SyncStep } from './sync-meta.ts';

// What the account had when this device was last in step with it. Whatever differs from it was changed since, on the
// side that differs; without it a merge has to go by the clocks of all devices. It is as large as the plan, so it lies
// beside it in the database.

/** How a plan on this device stands to the account. */
export type Standing = Pick<SyncMeta, 'planId' | 'baseRev' | 'baseAt'>;

// Two writes of one revision can be under way, when the tab of the first was closed.
const keyOf = ({ planId = '', baseRev, baseAt = '' }: Standing): string =>
  `${syncBasePrefix}${planId}.${baseRev}.${baseAt}`;

const standingKey = 'standing';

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
 * Where the text is kept that the account has from now on, or will have if a write arrives. Those that this tab and the
 * device were in step with until now stay until that is known, and so do other writes.
 */
export function syncBasePlace(next: Standing, before: Standing): SyncBasePlace {
  const shared = readSyncMeta();
  const writing = (shared.writing ?? []).map(({ rev, at }) => ({ ...next, baseRev: rev, baseAt: at }));
  return { key: keyOf(next), kept: [before, shared, ...writing].map(keyOf) };
}

/** Keeps the text of the plan that the account has, or will have once a write has arrived. */
export async function keepSyncBase(next: Standing, before: Standing, text: string): Promise<void> {
  await inDatabase((database) => putSyncBase(database, syncBasePlace(next, before), text));
}

/** How the stored plan stands to the account, and which writes are on their way. */
type KeptStanding = SyncStep & Pick<SyncMeta, 'planId' | 'agreedMark' | 'writing'>;

/** Keeps beside the plan how it stands to the account now: a browser that is killed forgets that elsewhere. */
export async function keepStanding(): Promise<void> {
  const { deviceId, userId, dirty, dirtySince, lastSyncedAt, taking, ...standing } = readSyncMeta();
  await inDatabase((database) =>
    changeTexts(database, (texts) => texts.put(JSON.stringify(standing), standingKey)),
  );
}

/** How a plan was last known to stand to the account, from beside it. */
export async function readStanding(planId: string | undefined): Promise<KeptStanding | undefined> {
  const text = await inDatabase((database) => readText(database, standingKey));
  const standing: KeptStanding | undefined = text === undefined ? undefined : JSON.parse(text);
  return standing?.planId === planId ? standing : undefined;
}
