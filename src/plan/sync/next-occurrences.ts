import { recordById } from '#foundation/records.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { reminderAtForRule } from '#plan/tasks/task-reminders.ts';
import { alike } from './merge-values.ts';

/** What the next occurrence of a repeating task has from the one before. */
export const fieldsOfSeries = [
  'title',
  'note',
  'repeat',
  'remindRule',
  'estimateMin',
  'impact',
  'priority',
  'tags',
] as const;

const isSame = (field: (typeof fieldsOfSeries)[number], one: Task, other: Task) =>
  alike(one[field] ?? null, other[field] ?? null);

/**
 * Brings the changes of a repeating task into its next occurrence, if one side has made them while the other has ticked
 * off the task. The next occurrence was then made without them.
 */
export function bringToNext(
  plan: PlanDocument,
  [base, mine, theirs]: readonly [PlanDocument, PlanDocument, PlanDocument],
): void {
  plan.tasks = plan.tasks.map((next) => {
    // Most tasks are found here at once, whereas one that is missing costs a search through all.
    if (!next.spawnedFrom || recordById(base.tasks, next.id)) return next;
    const before = recordById(base.tasks, next.spawnedFrom);
    if (!before) return next;
    const others = [mine, theirs].filter(({ tasks }) => !recordById(tasks, next.id));
    const changed = others[0] && recordById(others[0].tasks, before.id);
    if (!changed) return next;
    const late = fieldsOfSeries.filter(
      (field) => !isSame(field, changed, before) && isSame(field, next, before),
    );
    if (late.length === 0) return next;
    // Copied, because each task is changed in place.
    const fields = late.map((field) => [field, structuredClone(changed[field])]);
    const made: Task = { ...next, ...Object.fromEntries(fields) };
    if (!late.includes('remindRule')) return made;
    // A reminder can be meant for one occurrence only.
    const rule = made.remindRule?.every === false ? null : made.remindRule;
    return { ...made, remindRule: rule ?? null, remindAt: rule ? reminderAtForRule(made, rule) : null };
  });
}
