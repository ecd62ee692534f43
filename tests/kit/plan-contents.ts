import { elementKeyOf } from '#plan/changes/change-lists.ts';
import { identityOf } from '#plan/changes/record-changes.ts';
import { googleTaskFields } from '#plan/document/plan-constants.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';

const bookkeeping: ReadonlySet<string> = new Set([
  ...['updatedAt', 'fieldAt', 'markedAt', 'syncedAt', 'tombs', 'twinKept'],
  ...googleTaskFields,
  ...['gtaskListId', 'gtaskSyncedAt', 'gtaskLinkedAt', 'gtaskUnlinkedAt', 'gtaskGone'],
]);

/**
 * What a person sees of a plan, without stamps and without anything that only Google needs. The order is left out too:
 * undoing a step that both changes and moves records only undoes the changes.
 */
export function planContents(plan: PlanDocument): unknown {
  const bare = JSON.parse(JSON.stringify(plan, (key, value) => (bookkeeping.has(key) ? undefined : value)));
  const contents = Object.entries(bare)
    .map(([key, value]) => [key, Array.isArray(value) ? byIdentity(key, value) : value] as const)
    .filter(([, value]) => typeof value !== 'object' || Object.keys(Object(value)).length > 0);
  return Object.fromEntries(contents);
}

/** The same after an undo, which puts what it takes away into the trash. */
export function contentsAfterUndo(plan: PlanDocument, before: Pick<PlanDocument, 'trash'>): unknown {
  const lay = new Set(before.trash?.map(({ id }) => id));
  return planContents({ ...plan, trash: plan.trash?.filter(({ id }) => lay.has(id)) ?? [] });
}

function byIdentity(key: string, records: object[]): Record<string, object> {
  const by = elementKeyOf(key, records) ?? 'id';
  return Object.fromEntries(records.map((record) => [identityOf(by, record), record]));
}

/** A plan as it is after saving and loading. An absent collection and an empty one mean the same. */
export function withoutEmpty(plan: PlanDocument): PlanDocument {
  return JSON.parse(JSON.stringify(plan), (_, value) => {
    const isEmpty = typeof value === 'object' && value !== null && Object.keys(value).length === 0;
    return isEmpty ? undefined : value;
  });
}
