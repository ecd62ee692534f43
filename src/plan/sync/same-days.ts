import type { DayKey } from '#foundation/basic-types.ts';
import { recordById } from '#foundation/records.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { rederiveReminder } from '#plan/tasks/task-reminders.ts';
import { nextOccurrenceId, occurrenceOn, seriesOf } from '#plan/tasks/task-series.ts';

/**
 * Prepares two sides for their merge that have both gone on with a repeating task. Each may have made the same occurrence
 * for another day, or have it from a device that has. A tick then counts for the day that it was made for, and the open
 * task stands on the latest day to which either side has brought it. Days that somebody has chosen stay.
 */
export function withSameDays(
  base: PlanDocument,
  mine: PlanDocument,
  theirs: PlanDocument,
): readonly [PlanDocument, PlanDocument] {
  const moved = new Map<Task, Task>();
  for (const own of mine.tasks) {
    const other = own.seriesId && recordById(theirs.tasks, own.id);
    if (!other || other.scheduledFor === own.scheduledFor) continue;
    const isKnownDone = recordById(base.tasks, own.id)?.status === 'done';
    const again = isKnownDone ? undefined : (doneAgain(mine, own, other) ?? doneAgain(theirs, other, own));
    if (again) {
      moved.set(...again);
      continue;
    }
    if (!own.spawnedFrom) continue;
    const isOwnDay = orderOf(own) > orderOf(other);
    const [kept, left] = isOwnDay ? [own, other] : [other, own];
    const reached = left.scheduledFor;
    const before = recordById(base.tasks, own.id)?.scheduledFor;
    if (!kept.scheduledFor || !reached || reached === before || hasChosenDay(left)) continue;
    // If the merge knows the day from before, it then takes the one that counts.
    moved.set(left, onDay(left, before ?? kept.scheduledFor));
    if (left.status !== 'open' || kept.status === 'open') continue;
    const open = openAfter(isOwnDay ? mine : theirs, kept);
    if (open?.scheduledFor && open.scheduledFor < reached && !hasChosenDay(open)) {
      moved.set(open, onDay(open, reached));
    }
  }
  if (moved.size === 0) return [mine, theirs];
  const settled = (plan: PlanDocument) => ({
    ...plan,
    tasks: plan.tasks.map((task) => moved.get(task) ?? task),
  });
  return [settled(mine), settled(theirs)];
}

/**
 * The other copy of a task, and what it is on the day for which the plan has it done, if the other one is done for a later
 * day that is done in the plan as well, by a later task of the series.
 */
function doneAgain(plan: PlanDocument, task: Task, other: Task): [other: Task, onSameDay: Task] | undefined {
  const [day, later] = [task.scheduledFor, other.scheduledFor];
  if (task.status !== 'done' || other.status !== 'done' || !day || !later || later < day) return undefined;
  const isDone = seriesOf(plan, task).some((one) => one.status === 'done' && one.scheduledFor === later);
  return isDone ? [other, onDay(other, day)] : undefined;
}

const hasChosenDay = ({ fieldAt }: Task): boolean => fieldAt?.scheduledFor !== undefined;

/** Of two copies, the one with the higher text has the day that counts: the one ticked last, or else the later day. */
const orderOf = ({ status, doneAt, releasedAt, scheduledFor }: Task): string =>
  `${status === 'open' ? '' : (doneAt ?? releasedAt ?? '')} ${scheduledFor}`;

/** The open task with which a series goes on after one of its tasks. */
function openAfter({ tasks }: PlanDocument, task: Task): Task | undefined {
  let last: Task | undefined = task;
  while (last && last.status !== 'open') last = recordById(tasks, nextOccurrenceId(last));
  return last;
}

/** An occurrence as it would be on another day of its series. */
function onDay(task: Task, day: DayKey): Task {
  const { remindRule: _rule, remindAt: _at, ...when } = occurrenceOn(task, day);
  const { dayStart: _start, ...moved } = { ...task, ...when };
  return { ...moved, ...rederiveReminder(moved) };
}
