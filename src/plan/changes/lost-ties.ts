import { recordById } from '#foundation/records.ts';
import type { ChangeEntry } from '#plan/document/change-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { applyChanges, isPlainObject, sameJson } from './change-lists.ts';
import { isRemoval, missingFrom } from './trash.ts';

/** The fields that tie a record to others, or tell its place there. */
export const tieFields: readonly string[] = [
  ...['listId', 'laneId', 'goalId', 'servesGoalId', 'projectId', 'pillarId', 'pillarIds', 'links'],
  ...['attachedToType', 'attachedToId', 'notebookId', 'sectionId', 'pageOrder', 'eventId', 'eventOwnTime'],
];

/**
 * Gives a record that outlived a deletion the ties back that the deletion removed, unless somebody has tied it anew
 * since, and a notebook the sections that it lost.
 */
export function changesThatRetie(plan: PlanDocument, change: ChangeEntry): ChangeEntry[] {
  if (change.k !== 'item' || !isPlainObject(change.before) || !isPlainObject(change.after)) return [];
  const { key, id, before, after } = change;
  const records = plan[key as keyof PlanDocument] as { id: string }[] | undefined;
  const now = recordById(records, id) as Record<string, unknown> | undefined;
  if (!now) return [];
  const taken = tieFields.filter((field) => !sameJson(before[field], after[field]));
  const hadTies = taken.some((field) => before[field]);
  const isTiedAnew = taken.some((field) => !sameJson(now[field], after[field]));
  const lost = hadTies && !isTiedAnew ? taken : [];
  const hasSections = key === 'notepads';
  if (lost.length === 0 && !hasSections) return [];
  // Sections that were added or renamed since stay as they are.
  const tied: Record<string, unknown> = { ...after, ...(hasSections && { sections: before.sections }) };
  for (const field of lost) {
    if (field in before) tied[field] = before[field];
    else delete tied[field];
  }
  return [{ ...change, before: tied }];
}

/**
 * Gives everything the ties back that a deletion on one side took, if all that it removed stays because the other side
 * has changed it. The trash doesn't offer what stays.
 */
export function retieOutlived(
  plan: PlanDocument,
  [base, mine, theirs]: readonly [PlanDocument, PlanDocument, PlanDocument],
): void {
  const known = new Set(base.trash?.map((entry) => entry?.id));
  // What follows ties records, but neither adds nor removes any.
  const isGone = missingFrom(plan);
  for (const side of [mine, theirs]) {
    const isGoneThere = missingFrom(side);
    for (const entry of side.trash ?? []) {
      if (!entry || known.has(entry.id)) continue;
      const removals = entry.changes.filter(isRemoval);
      if (!removals.some(isGoneThere) || removals.some(isGone)) continue;
      const changes = entry.changes.flatMap((change) => changesThatRetie(plan, change));
      // The merged plan can share its collections with those that it was made from.
      for (const { key } of changes) Object.assign(plan, { [key]: [...(plan[key as 'tasks'] ?? [])] });
      applyChanges(plan, structuredClone(changes));
    }
  }
}
