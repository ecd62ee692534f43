import { recordById } from '#foundation/records.ts';
import { markOwnTime } from '#plan/calendar/event-timing.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { reminderAtForRule } from '#plan/tasks/task-reminders.ts';
import { occurrenceOn, passedOn, usualStart } from '#plan/tasks/task-series.ts';
import { mergeRecordFromBase } from './merge-record-from-base.ts';
import { alike, type Fields } from './merge-values.ts';

/**
 * Brings the changes of a repeating task into the occurrences after it, if only one side has made them before the task
 * was ticked off. The other side has then made the next occurrence without them.
 */
export function bringToNext(
  plan: PlanDocument,
  [base, mine, theirs]: readonly [PlanDocument, PlanDocument, PlanDocument],
): void {
  const [inBase, inMine, inTheirs] = [base, mine, theirs].map(({ tasks }) => latestIn(tasks, plan.tasks));
  plan.tasks = plan.tasks.map((next) => {
    // Most tasks are found here at once, whereas one that is missing costs a search through all.
    if (!next.spawnedFrom || recordById(base.tasks, next.id)) return next;
    const before = inBase?.(next.id);
    if (!before) return next;
    const latest = [inMine?.(next.id), inTheirs?.(next.id)].filter((task) => task !== undefined);
    const late = lateChanges(next, before, latest);
    return Object.keys(late).length > 0 ? withChanges(plan, next, late) : next;
  });
}

/** Finds a task among those of a side or, if it isn't there, the last one there that it follows in its series. */
function latestIn(tasks: readonly Task[], all: readonly Task[]): (id: string) => Task | undefined {
  const found = new Map<string, Task | undefined>();
  const find = (id: string): Task | undefined => {
    if (found.has(id)) return found.get(id);
    found.set(id, undefined);
    const previous = recordById(all, id)?.spawnedFrom;
    const task = recordById(tasks, id) ?? (previous ? find(previous) : undefined);
    found.set(id, task);
    return task;
  };
  return find;
}

/** What the latest occurrences of both sides have changed since the one `before`, and the next one lacks. */
function lateChanges(next: Task, before: Task, latest: readonly Task[]): Partial<Task> {
  const day = next.scheduledFor ?? before.scheduledFor;
  const asNext = (task: Task): Fields => {
    // A deadline that stayed when only the day was moved is still the usual one.
    const { scheduledFor } = task.deadline === before.deadline ? before : task;
    const { deadline, remindRule } =
      task.id !== next.id && day ? occurrenceOn({ ...task, scheduledFor }, day) : task;
    // One that is done can be in the column for done tasks.
    const { laneId } = next.status === 'open' && task.status === 'open' ? task : before;
    return { ...passedOn(task), deadline, remindRule, scheduledStart: usualStart(task), laneId };
  };
  const [old, own, ...sides] = [before, next, ...latest].map(asNext) as [Fields, Fields, ...Fields[]];
  const notes = { agreed: '', tombs: {}, copies: [], overruled: [] };
  const merged = sides.reduce<Fields>(
    (all, side) => mergeRecordFromBase(withoutEmpty(old), withoutEmpty(side), all, notes),
    withoutEmpty(own),
  );
  const late = Object.keys({ ...own, ...merged })
    .filter((field) => !alike(merged[field], own[field] ?? undefined))
    .map((field) => [field, merged[field] ?? sides.find((side) => side[field] == null)?.[field]]);
  // Copied, because each task is changed in place.
  return structuredClone(Object.fromEntries(late));
}

/** The fields that have a value. Whether another one is missing or null makes no difference between two tasks. */
const withoutEmpty = (fields: Fields): Fields =>
  Object.fromEntries(Object.entries(fields).filter(([, value]) => value != null));

function withChanges(plan: PlanDocument, next: Task, { scheduledStart, ...late }: Partial<Task>): Task {
  const made: Task = { ...next, ...late };
  if (scheduledStart !== undefined) {
    // A start for one day only stays.
    if (next.dayStart) made.dayStart = { ...next.dayStart, usual: scheduledStart };
    else made.scheduledStart = scheduledStart;
  }
  if (late.eventId) markOwnTime(plan, made);
  const { remindRule } = made;
  if (remindRule && ('remindRule' in late || scheduledStart !== undefined)) {
    made.remindAt = reminderAtForRule(made, remindRule);
  } else if ('remindRule' in late) made.remindAt = null;
  return made;
}
