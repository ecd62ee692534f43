import { recordById } from '#foundation/records.ts';
import { markOwnTime } from '#plan/calendar/event-timing.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { isPutOff, reminderAtForRule } from '#plan/tasks/task-reminders.ts';
import { occurrenceOn, passedOn, usualStart } from '#plan/tasks/task-series.ts';
import { mergeRecordFromBase } from './merge-record-from-base.ts';
import { alike, type Fields } from './merge-values.ts';

/**
 * Brings the changes of a repeating task into the occurrences after it, if a side that has made them lacks the next one:
 * it did not know that the other side had ticked the task off, or has unticked it.
 */
export function bringToNext(
  plan: PlanDocument,
  [base, mine, theirs]: readonly [PlanDocument, PlanDocument, PlanDocument],
): void {
  const [inBase, ...inSides] = [base, mine, theirs].map(({ tasks }) => latestIn(tasks, plan.tasks));
  plan.tasks = plan.tasks.map((next) => {
    if (!next.spawnedFrom) return next;
    // Most tasks are found here at once, whereas one that is missing costs a search through all.
    if ([base, mine, theirs].every(({ tasks }) => recordById(tasks, next.id))) return next;
    const changed = inSides.flatMap((inSide): Change[] => {
      const latest = inSide(next.id);
      const before = latest && inBase?.(latest.id);
      return before ? [[before, latest]] : [];
    });
    const late = lateChanges(next, changed);
    return Object.keys(late).length > 0 ? withChanges(plan, next, late) : next;
  });
}

/** The latest occurrence that a side has, after the one from which it was made or changed. */
type Change = readonly [before: Task, latest: Task];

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

/** What both sides have changed in the series, and its next occurrence lacks. */
function lateChanges(next: Task, changed: readonly Change[]): Partial<Task> {
  const asNext = (task: Task, before = task): Fields => {
    const isNext = task.id === next.id;
    const day = next.scheduledFor ?? before.scheduledFor;
    // A deadline that stayed when only the day was moved is still the usual one.
    const { scheduledFor } = task.deadline === before.deadline ? before : task;
    const { deadline, remindRule } = !isNext && day ? occurrenceOn({ ...task, scheduledFor }, day) : task;
    // One that is done can be in the column for done tasks.
    const { laneId } = [next, before, task].every(({ status }) => status === 'open') ? task : before;
    const passed = passedOn(task);
    // Its own steps can be done already.
    const { steps } = isNext ? task : passed;
    return { ...passed, steps, deadline, remindRule, scheduledStart: usualStart(task), laneId };
  };
  const notes = { agreed: '', tombs: {}, copies: [], overruled: [] };
  const own = asNext(next);
  const sides = changed.map(([before, latest]) => [asNext(before), asNext(latest, before)] as const);
  const merged = sides.reduce<Fields>(
    (all, [old, side]) => mergeRecordFromBase(withoutEmpty(old), withoutEmpty(side), all, notes),
    withoutEmpty(own),
  );
  const late = Object.keys({ ...own, ...merged })
    .filter((field) => !alike(merged[field], own[field] ?? undefined))
    .map((field) => [field, merged[field] ?? sides.find(([, side]) => side[field] == null)?.[1][field]]);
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
    if (!isPutOff(next)) made.remindAt = reminderAtForRule(made, remindRule);
  } else if ('remindRule' in late) made.remindAt = null;
  return made;
}
