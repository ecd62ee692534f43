import type { PlanDocument } from '#plan/document/plan-document.ts';
import { mergeFromBase } from './merge-from-base.ts';
import { changesThatFit, type PlanChanges, withChanges, withoutChanges } from './plan-changes.ts';

/**
 * Applies changes to a plan that were made to an earlier copy of it.
 *
 * Where nobody else has changed a record or a field since, it becomes exactly what the changes say. What both sides
 * have changed is merged, as between two devices. The result still has to be upgraded, and shares everything unchanged
 * with the given plan.
 */
export function takeInChanges(plan: PlanDocument, changes: PlanChanges): PlanDocument {
  const theirs = withChanges(plan, changesThatFit(plan, changes));
  const clashing = changesThatFit(plan, changes, false);
  if (Object.keys(clashing).length === 0) return theirs;
  const mine = withChanges(theirs, clashing);
  const before = withoutChanges(theirs, clashing);
  return mergeFromBase(before, mine, theirs);
}
