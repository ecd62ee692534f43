import type { ClockTime, DayKey } from '#foundation/basic-types.ts';
import { addDays } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { RepeatRule, Task } from '#plan/document/task-types.ts';
import { anchoredDayOfMonth, anchorRepeatToDate, nextAfterDone } from './repeat-rules.ts';

/** What names the series of a task; one whose series has not started is a series of its own. */
export function seriesIdOf(task: Task): string {
  return task.seriesId ?? task.id;
}

/** Every occurrence of a task's series that the plan holds, the task included. */
export function seriesOf(plan: PlanDocument, task: Task): Task[] {
  const id = seriesIdOf(task);
  return plan.tasks.filter((other) => seriesIdOf(other) === id);
}

/** The day on which a task stands in its series, wherever it was moved to. */
export function dayInSeries({ seriesDay, scheduledFor }: Task): DayKey | null {
  return seriesDay ?? scheduledFor;
}

/** The start that the next of a task's series takes over. */
export function startInSeries({ seriesStart, scheduledStart }: Task): ClockTime | null {
  return seriesStart === undefined ? scheduledStart : seriesStart;
}

/** The rule by which a task comes back, kept to the day of the month that the task or its series stands for. */
function ruleFrom(plan: PlanDocument, task: Task, rule: RepeatRule): RepeatRule {
  const day = dayInSeries(task);
  const first = rule.dayOfMonth ? undefined : recordById(plan.tasks, task.seriesId);
  const kept = rule.dayOfMonth ? rule : anchorRepeatToDate(rule, (first && dayInSeries(first)) ?? day);
  const followsTask = !kept.fixed && kept.monthMode !== 'weekday' && kept.from !== 'completed';
  if (!day || !kept.dayOfMonth || !followsTask) return kept;
  return { ...kept, dayOfMonth: anchoredDayOfMonth(kept, day) };
}

/** The occurrence that follows a task done or skipped on a day, or none when the series ends there. */
export function nextInSeries(
  plan: PlanDocument,
  task: Task,
  doneOn: DayKey,
): { rule: RepeatRule; date: DayKey; doneCount: number } | undefined {
  if (!task.repeat) return undefined;
  const rule = ruleFrom(plan, task, task.repeat);
  const day = dayInSeries(task);
  const { scheduledFor } = task;
  // Put off so far that others of the series have passed, it stands for them as well.
  const isPutOff = day && scheduledFor && scheduledFor > day;
  const earliest = isPutOff && scheduledFor >= doneOn ? addDays(scheduledFor, 1) : doneOn;
  const next = nextAfterDone(rule, day, earliest, task.seriesDone);
  return next ? { rule, ...next } : undefined;
}

// From this day on a task keeps a time for every field that was changed in it, which tells more than `updatedAt`.
const fieldTimesSince = '2026-11-11';

const isSameMoment = (one: string, other: string | undefined): boolean =>
  other !== undefined && Math.abs(Date.parse(one) - Date.parse(other)) < 1000;

/** Whether nobody has done anything to a next occurrence since it was made of the task before it. */
export function isUntouchedNext(next: Task, previous: Task): boolean {
  const { createdAt, updatedAt } = next;
  return (
    next.status === 'open' &&
    !next.shortlisted &&
    !next.fieldAt &&
    (createdAt >= fieldTimesSince || isSameMoment(createdAt, updatedAt)) &&
    // A comment counts as no change of a field.
    !next.comments?.some(({ at }) => at > createdAt) &&
    next.title === previous.title &&
    (next.note ?? '') === (previous.note ?? '') &&
    (next.scheduledStart ?? null) === (startInSeries(previous) ?? null)
  );
}
