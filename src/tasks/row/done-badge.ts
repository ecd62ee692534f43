import { clockTextOfMoment, dateKeyOf, shortDateLabel, yearIfFar } from '#foundation/dates.ts';
import { makeSpan } from '#foundation/ui/element.ts';
import type { Task } from '#plan/document/task-types.ts';

/** A badge that says when a task was done. Null if it isn't. */
export function doneBadge({ status, doneAt }: Pick<Task, 'status' | 'doneAt'>): HTMLSpanElement | null {
  if (status !== 'done') return null;
  if (!doneAt) return makeSpan('done-badge', 'Done');
  const day = dateKeyOf(doneAt);
  const when = `${shortDateLabel(day)}${yearIfFar(day)}, ${clockTextOfMoment(doneAt)}`;
  return makeSpan('done-badge', `Done · ${when}`);
}
