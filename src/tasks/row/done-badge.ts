import { clockTextOfMoment, dateKeyOf, shortDateLabel } from '#foundation/dates.ts';
import { makeSpan } from '#foundation/ui/element.ts';
import type { Task } from '#plan/document/task-types.ts';

/** Tells when a done task was done; there is none for a task that is not. */
export function doneBadge({ status, doneAt }: Pick<Task, 'status' | 'doneAt'>): HTMLSpanElement | null {
  if (status !== 'done') return null;
  const when = doneAt && ` · ${shortDateLabel(dateKeyOf(doneAt))}, ${clockTextOfMoment(doneAt)}`;
  return makeSpan('done-badge', `Done${when || ''}`);
}
