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
 * Brings the changes of a repeating task into its next occurrence, if only one side has made them before the task was
 * ticked off. The other side has then made the next occurrence without them.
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
    const latest = [mine, theirs].flatMap(
      ({ tasks }) => recordById(tasks, next.id) ?? recordById(tasks, before.id) ?? [],
    );
    const late = fieldsOfSeries.flatMap((field) => {
      const changed = isSame(field, next, before) && latest.find((task) => !isSame(field, task, before));
      // Copied, because each task is changed in place.
      return changed ? [[field, structuredClone(changed[field])] as const] : [];
    });
    if (late.length === 0) return next;
    const made: Task = { ...next, ...Object.fromEntries(late) };
    if (!late.some(([field]) => field === 'remindRule')) return made;
    // A reminder can be meant for one occurrence only.
    const rule = made.remindRule?.every === false ? null : made.remindRule;
    return { ...made, remindRule: rule ?? null, remindAt: rule ? reminderAtForRule(made, rule) : null };
  });
}
