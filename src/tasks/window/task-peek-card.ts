import './task-peek-card.css';
import { durationLabel } from '#foundation/dates.ts';
import { cutText, foldSpaces, withCapital } from '#foundation/text.ts';
import { buildElement, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import type { Task } from '#plan/document/task-types.ts';
import { impactEnabled, impactOf } from '#plan/tasks/impact.ts';
import { isLateTask } from '#plan/tasks/task-queries.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { dayTimeLabel } from '#tasks/pickers/date-choices.ts';
import { doneBadge } from '#tasks/row/done-badge.ts';
import { taskPillarDot, taskPlaceText } from './task-place.ts';

const longestNote = 160;

function plainNote(note: string | undefined): string {
  // Notes from other sources can contain markup.
  const text = foldSpaces(note?.replace(/<\/?[a-z][^<>]*>/gi, '') ?? '');
  return text.length > longestNote ? `${cutText(text, longestNote - 1)}…` : text;
}

/** A read-only summary of a task. */
export function taskPeekCard(store: PlanStore, task: Task): HTMLDivElement {
  const { data } = store;
  const { status, scheduledFor, scheduledStart, remindAt, deadline, estimateMin, steps } = task;
  const isDone = status === 'done';
  const impact = impactOf(task);
  const row = (name: string, value: string, className = '') =>
    makeDiv(`peek-row ${className}`.trim(), makeSpan('peek-name', name), makeSpan('peek-value', value));
  const note = plainNote(task.note);

  return makeDiv(
    'task-peek',
    makeDiv(
      'peek-head',
      taskPillarDot(data, task),
      buildElement('b', { class: isDone ? 'peek-title is-done' : 'peek-title' }, task.title),
    ),
    makeDiv(
      'peek-where',
      taskPlaceText(data, task),
      doneBadge(task),
      task.starred && makeSpan('peek-pin', 'Priority Pin'),
    ),
    impactEnabled(data) && row('Impact', withCapital(impact)),
    row(
      'Scheduled',
      scheduledFor ? dayTimeLabel(scheduledFor, scheduledStart) : 'Not scheduled',
      isLateTask(task) ? 'is-late' : '',
    ),
    remindAt && row('Reminder', dayTimeLabel(remindAt.slice(0, 10), remindAt.slice(11, 16))),
    deadline && row('Deadline', dayTimeLabel(deadline, task.deadlineTime ?? null), 'is-due'),
    estimateMin > 0 && row('Duration', durationLabel(estimateMin)),
    note && makeDiv('peek-note', note),
    steps?.length &&
      makeDiv('peek-steps', `${steps.filter(({ done }) => done).length} of ${steps.length} steps`),
  );
}
