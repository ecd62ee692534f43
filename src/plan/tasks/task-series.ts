import type { ClockTime, DayKey } from '#foundation/basic-types.ts';
import { addDays, daysBetween, todayKey } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import type { ChangeEntry } from '#plan/document/change-types.ts';
import { derivedGroups } from '#plan/document/derived.ts';
import { stableId } from '#plan/document/ids.ts';
import { googleTaskFields } from '#plan/document/plan-constants.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Changes } from '#plan/document/record-fields.ts';
import type { RepeatRule, Task } from '#plan/document/task-types.ts';
import {
  anchorRepeatToDate,
  isRepeatDay,
  type NextOccurrence,
  namesDays,
  nextAfterDone,
} from './repeat-rules.ts';
import { reminderAtForRule } from './task-reminders.ts';

/** What the next days of a series depend on. */
export type Occurrence = Pick<Task, 'scheduledFor'> & {
  [Field in 'repeat' | 'movedDay' | 'seriesDone']?: Task[Field] | undefined;
};

/** The id that all tasks of a series have in common. For the first task of a series it is the task's own id. */
export function seriesIdOf(task: Task): string {
  return task.seriesId ?? task.id;
}

/** Every occurrence of a task's series that the plan holds, the task included. */
export function seriesOf(plan: PlanDocument, task: Task): Task[] {
  const id = seriesIdOf(task);
  return plan.tasks.filter((other) => seriesIdOf(other) === id);
}

/** The day that a task has in its series, even if only this one was moved to another day. */
export function usualDay({ repeat, scheduledFor, movedDay }: Occurrence): DayKey | null {
  return repeat && movedDay && movedDay.day === scheduledFor ? movedDay.usual : scheduledFor;
}

/**
 * A task as it is with another rule. If it was moved, its series goes on from there when the rule no longer has its
 * usual day, or when it was moved to an earlier day and the rule is for other days, so that none is left out.
 */
export function withRule<Planned extends Occurrence, Rule extends RepeatRule | null>(
  task: Planned,
  repeat: Rule,
): Planned & { repeat: Rule } {
  const { repeat: before, scheduledFor, movedDay } = task;
  const isAlike = before?.unit === repeat?.unit && String(before?.days) === String(repeat?.days);
  const isEarlier = movedDay && scheduledFor && scheduledFor < movedDay.usual;
  // The series may have begun on a day that isn't one of its rule.
  const hasUsual = (rule: RepeatRule | null | undefined) =>
    !rule || !movedDay || isRepeatDay(rule, movedDay.usual);
  const isOut = hasUsual(before) && !hasUsual(repeat);
  return { ...task, repeat, movedDay: isOut || (isEarlier && !isAlike) ? undefined : movedDay };
}

/** What a task remembers when it moves to a day and its series doesn't. Nothing if it has that day in its series. */
export function movedAlone(task: Task, day: DayKey | null | undefined): Task['movedDay'] {
  const { repeat, scheduledFor, movedDay } = task;
  const usual = usualDay(task);
  if (!repeat || !usual || !day || day === usual) return undefined;
  const { deadline = null } = (usual !== scheduledFor && movedDay) || task;
  return { day, usual, deadline };
}

/** Whether the task before this one in its series was done on a day, for it, or for a later one. */
function isDayDone(plan: PlanDocument, { spawnedFrom }: Task, day: DayKey): boolean {
  const previous = recordById(plan.tasks, spawnedFrom);
  if (previous?.status !== 'done') return false;
  return [previous.scheduledFor, usualDay(previous)].some((done) => done !== null && day <= done);
}

/**
 * The repeat rule with which a task's series goes on. If it names no day, it is anchored to the day of the task, or to
 * that of the first one if it never was.
 */
function seriesRule(plan: PlanDocument, task: Task): RepeatRule | null | undefined {
  const { repeat, seriesId } = task;
  // Only the day of a month can follow the task.
  if (!repeat || repeat.fixed || repeat.unit === 'day' || repeat.unit === 'week') return repeat;
  const isAnchored = repeat.dayOfMonth || repeat.monthMode === 'weekday';
  const first = isAnchored ? undefined : recordById(plan.tasks, seriesId);
  return anchorRepeatToDate(anchorRepeatToDate(repeat, first?.scheduledFor ?? null), usualDay(task));
}

/** The day that follows in a series, by its rule as it is, after an occurrence that is done or skipped on `doneOn`. */
function nextDay(task: Occurrence, doneOn: DayKey): NextOccurrence | null {
  const { repeat, scheduledFor, seriesDone } = task;
  const day = usualDay(task);
  if (!repeat) return null;
  // One that was moved past later days of its series has taken their place.
  if (!day || !scheduledFor || scheduledFor <= day) return nextAfterDone(repeat, day, doneOn, seriesDone);
  if (repeat.from === 'completed') return nextAfterDone(repeat, scheduledFor, doneOn, seriesDone);
  return nextAfterDone(repeat, day, scheduledFor < doneOn ? doneOn : addDays(scheduledFor, 1), seriesDone);
}

/**
 * What the occurrence after a task that is done or skipped on `doneOn` has of its own, such as its day, deadline and
 * reminder, or undefined when the series ends there.
 */
export function nextInSeries(
  plan: PlanDocument,
  task: Task,
  doneOn: DayKey,
): (OccurrenceDay & { repeat: RepeatRule; seriesDone: number }) | undefined {
  const repeat = seriesRule(plan, task);
  const next = repeat && nextDay({ ...task, repeat }, doneOn);
  return next ? { ...occurrenceOn(task, next.date), repeat, seriesDone: next.doneCount } : undefined;
}

/** When a task is due: on its own day, or today if that is over. One that is skipped counts as done then. */
export function dueDay({ scheduledFor }: Pick<Task, 'scheduledFor'>): DayKey {
  const today = todayKey();
  return scheduledFor && scheduledFor > today ? scheduledFor : today;
}

/** The next days of a series, if each of its tasks is done when it is due. */
export function comingDays(task: Occurrence, howMany = 3): DayKey[] {
  const days: DayKey[] = [];
  const repeat = task.repeat && anchorRepeatToDate(task.repeat, usualDay(task));
  let next = nextDay({ ...task, repeat }, dueDay(task));
  while (next && days.length < howMany) {
    const { date: scheduledFor, doneCount: seriesDone } = next;
    days.push(scheduledFor);
    next = nextDay({ repeat, scheduledFor, seriesDone }, dueDay({ scheduledFor }));
  }
  return days;
}

/**
 * The id of the occurrence that follows a task. It is the same on every device, so that devices that complete the same
 * occurrence make the same next one.
 */
export function nextOccurrenceId({ id }: Pick<Task, 'id'>): string {
  return stableId('t', `next:${id}`);
}

/**
 * The start of a task on the other days of its series. If it no longer has the start that was meant for one day,
 * somebody has chosen another one since, which is for all days.
 */
export function usualStart({ repeat, scheduledStart, dayStart }: Task): ClockTime | null {
  return repeat && dayStart && dayStart.start === scheduledStart ? dayStart.usual : scheduledStart;
}

/** The start that a task has when it moves to a day, or to none, and nobody chooses a time. */
export function startWhenMoved(task: Task, day: DayKey | null): ClockTime | null {
  return day && (day === task.scheduledFor ? task.scheduledStart : usualStart(task));
}

/**
 * What a task remembers when it gets another day. Its series moves along, unless the rule keeps its own days or the new
 * day is after the deadline. With a rule that keeps its days, only a task that is not late yet can bring the series to
 * another one of these, if that isn't done yet.
 */
function afterMove(plan: PlanDocument, task: Task, changes: Changes<Task>): Changes<Task> {
  const { scheduledFor, movedDay } = task;
  const { scheduledFor: day = scheduledFor, deadline = task.deadline } = changes;
  if (day === scheduledFor || 'movedDay' in changes) return {};
  const usual = usualDay(task);
  const rule = seriesRule(plan, task);
  const isForThisOne = () => {
    if (!rule || !day || !usual) return false;
    if (deadline && usual <= deadline && deadline < day) return true;
    return namesDays(rule) && (usual < todayKey() || !isRepeatDay(rule, day) || isDayDone(plan, task, day));
  };
  const moved = isForThisOne() ? movedAlone(task, day) : undefined;
  return moved || movedDay ? { movedDay: moved } : {};
}

/**
 * What a task remembers when it gets another start. One for a single day ends then. The new one is for this task only:
 * the next has the usual one again if the task moves to another day without a start, or has left a day of its rule.
 */
function afterNewStart(plan: PlanDocument, task: Task, changes: Changes<Task>): Changes<Task> {
  if ('dayStart' in changes) return {};
  const { dayStart, scheduledFor } = task;
  const { scheduledFor: day = scheduledFor, scheduledStart: start = startWhenMoved(task, day) } = changes;
  const usual = usualStart(task);
  const rule = seriesRule(plan, task);
  const { movedDay } = { ...task, ...changes };
  const isAlone = rule && namesDays(rule) && usualDay({ repeat: rule, scheduledFor: day, movedDay }) !== day;
  if (rule && start !== usual && (isAlone || (!start && day !== scheduledFor))) {
    return { scheduledStart: start, dayStart: { start, usual } };
  }
  return !dayStart || start === dayStart.start ? {} : { scheduledStart: start, dayStart: undefined };
}

/** What else changes in a task when it gets another day or start. */
export function afterRetiming(plan: PlanDocument, task: Task, changes: Changes<Task>): Changes<Task> {
  const moved = afterMove(plan, task, changes);
  return { ...moved, ...afterNewStart(plan, task, { ...changes, ...moved }) };
}

/** What each occurrence of a series has of its own. */
type OccurrenceDay = Pick<Task, 'scheduledStart' | 'deadline' | 'remindRule' | 'remindAt'> & {
  scheduledFor: DayKey;
};

/** What the occurrence of a task's series on another day has of its own: the day, the time, deadline and reminder. */
export function occurrenceOn(task: Task, day: DayKey): OccurrenceDay {
  // A deadline that was changed after a move belongs to the day of the move.
  const { scheduledFor, movedDay } = task;
  const isKept = movedDay && movedDay.day === scheduledFor && movedDay.deadline === task.deadline;
  const own = isKept ? movedDay.usual : scheduledFor;
  // One that was planned for after its deadline says nothing about the others.
  const deadline = task.deadline && own ? addDays(day, Math.max(0, daysBetween(own, task.deadline))) : null;
  const when = { scheduledFor: day, scheduledStart: usualStart(task) };
  const remindRule = task.remindRule && task.remindRule.every !== false ? { ...task.remindRule } : null;
  return { ...when, deadline, remindRule, remindAt: remindRule && reminderAtForRule(when, remindRule) };
}

const ownFields = [
  ...(['id', 'createdAt', 'updatedAt', 'fieldAt', 'shortlisted', 'reviewOff'] as const),
  ...(['status', 'doneAt', 'releasedAt', 'releasedReason', 'doneFromLaneId'] as const),
  ...(['seriesId', 'seriesDone', 'spawnedFrom'] as const),
  ...(['scheduledFor', 'dayStart', 'movedDay', 'eventOwnTime'] as const),
  ...(['remindAt', 'remindOffset', 'followUpAt'] as const),
  ...(['sharedSeen', 'sharedTexts'] as const),
  ...googleTaskFields,
] as const;
const ownFieldSet: ReadonlySet<string> = new Set(ownFields);

/** Whether the next occurrence of a task takes over a field, because it doesn't belong to one occurrence only. */
export const isPassedOn = (field: string): boolean => !ownFieldSet.has(field);

/** What the next occurrence of a task takes over from it, with no step done yet. */
export function passedOn(task: Task): Omit<Task, (typeof ownFields)[number]> {
  const passed = Object.fromEntries(Object.entries(task).filter(([field]) => isPassedOn(field))) as Task;
  return task.steps ? { ...passed, steps: task.steps.map((step) => ({ ...step, done: false })) } : passed;
}

/** The tasks by the one that they follow in their series. */
const nextTasks = derivedGroups(
  'tasks',
  () =>
    ({ spawnedFrom }) =>
      spawnedFrom ? [spawnedFrom] : [],
);

const daysOfUnit: Partial<Record<RepeatRule['unit'], number>> = { day: 1, week: 7 };

/**
 * A day of a rule shortly before another one. Daily and weekly rules go on in the same way after each period, so a long
 * absence can be skipped at once.
 */
function shortlyBefore(to: DayKey, { unit, n }: RepeatRule, day: DayKey): DayKey {
  const period = (daysOfUnit[unit] ?? 0) * n;
  return period && day < to ? addDays(day, period * Math.floor((daysBetween(day, to) - 1) / period)) : day;
}

/**
 * The first later day of its series, from a given day on, that an open task stands for as well, because nobody has
 * ticked it off. None if the series counts from the completion, or goes on with another task.
 */
export function laterDayOf(plan: PlanDocument, task: Task, from: DayKey): DayKey | undefined {
  const { status, scheduledFor, repeat } = task;
  const canGoOn = status === 'open' && scheduledFor && repeat && repeat.from !== 'completed';
  if (!canGoOn || nextTasks(plan).get(task.id)?.length) return undefined;
  const after = from > scheduledFor ? from : addDays(scheduledFor, 1);
  // A missed day doesn't count, so even the last of five comes back until it is done.
  const open = {
    ...task,
    scheduledFor: shortlyBefore(after, repeat, usualDay(task) ?? scheduledFor),
    repeat: { ...repeat, count: null },
  };
  return nextDay({ ...open, repeat: seriesRule(plan, open) }, after)?.date;
}

// From this day on, tasks store a time for every changed field. That is more reliable than `updatedAt`.
const fieldTimesSince = '2026-11-11';

const isSameMoment = (one: string, other: string | undefined): boolean =>
  other !== undefined && Math.abs(Date.parse(one) - Date.parse(other)) < 1000;

/** Whether nobody has touched the next occurrence of a task since it was created. */
export function isUntouchedNext(next: Task, previous: Task): boolean {
  const { createdAt, updatedAt } = next;
  return (
    next.status === 'open' &&
    !next.shortlisted &&
    !next.fieldAt &&
    (createdAt >= fieldTimesSince || isSameMoment(createdAt, updatedAt)) &&
    // A comment does not change any field, so it is checked separately.
    !next.comments?.some(({ at }) => at > createdAt) &&
    next.title === previous.title &&
    (next.note ?? '') === (previous.note ?? '') &&
    // An earlier version gives it the start that the previous one had on its day.
    [previous.scheduledStart ?? null, usualStart(previous) ?? null].includes(next.scheduledStart ?? null)
  );
}

/** The next occurrences that some changes have added, and that nobody has touched since. */
export function untouchedNextIn(plan: PlanDocument, changes: readonly ChangeEntry[]): Task[] {
  return changes.flatMap((change) => {
    if (change.k !== 'item' || change.key !== 'tasks' || change.before !== undefined) return [];
    const next = recordById(plan.tasks, change.id);
    const previous = recordById(plan.tasks, next?.spawnedFrom);
    return next && previous && isUntouchedNext(next, previous) ? [next] : [];
  });
}
