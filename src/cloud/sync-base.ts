import type { PlanDocument } from '#plan/document/plan-document.ts';
import { otherKeysOf } from '#plan/sync/merge-documents.ts';
import { changeTexts, openPlanDatabase, readText } from '#store/plan-database.ts';
import type { SyncMeta } from './sync-meta.ts';

/** How a plan on this device stands to the account: its name here, and the revision that it was last in step with. */
type Standing = Pick<SyncMeta, 'planId' | 'baseRev'>;

interface KeptPlan {
  planId: string | undefined;
  rev: number;
  plan: Partial<PlanDocument>;
}

const baseKey = 'account';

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

const readKept = (text: unknown): KeptPlan[] => (typeof text === 'string' ? JSON.parse(text) : []);

/**
 * What the account had when this device was last in step with it. Whatever differs from it was changed since, which
 * no stamp tells of settings, views and all else that has no records to stamp; only that is kept.
 */
export const syncBase = {
  /** What the account had; none when it is not known any more. */
  async read({ planId, baseRev }: Standing): Promise<Partial<PlanDocument> | undefined> {
    const kept = readKept(await inDatabase((database) => readText(database, baseKey)));
    return kept.find((base) => base.planId === planId && base.rev === baseRev)?.plan;
  },

  /**
   * Keeps what the account has, or will have once it has taken a write, at a revision. What is known of the revision
   * before stays, until the device is said to be in step with the new one.
   */
  async keep({ planId, baseRev }: Standing, rev: number, plan: PlanDocument): Promise<void> {
    // Before anything is waited for, because the plan may change meanwhile.
    const added = JSON.stringify({ planId, rev, plan: otherKeysOf(plan) });
    await inDatabase((database) =>
      changeTexts(database, (texts) => {
        const stored = texts.get(baseKey);
        stored.onsuccess = () => {
          const before = readKept(stored.result).find(
            (base) => base.planId === planId && base.rev === baseRev && base.rev !== rev,
          );
          texts.put(`[${before ? `${JSON.stringify(before)},` : ''}${added}]`, baseKey);
        };
      }),
    );
  },
};
