import type { DayKey, IsoTime, MinuteStamp } from '#foundation/basic-types.ts';
import { addDays, nowStamp, shiftStamp, stampOf, stampToLocalDate } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import { derivedGroups } from '#plan/document/derived.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { isArchivedItem } from '#plan/lists/lists-on-pages.ts';
import { taskNotifies } from '#plan/tasks/start-notifications.ts';
import { laterDayOf, occurrenceOn, seriesOf, usualStart } from '#plan/tasks/task-series.ts';
import { makeReminder, type ReminderOccurrence } from './reminder-occurrence.ts';
import { isQuietMinute, reminderFireMinute, reminderSettings } from './reminder-settings.ts';
import { parseClockMinutes, reminderLeadText, stampMinuteOnDay, subjectText } from './reminder-texts.ts';

/**
 * When a task reminds on a day, and whether the person chose exactly that time.
 *
 * A reminder that is set for another day replaces the one at the start of the task. `notify` tells whether tasks like
 * this one have a reminder at their start.
 */
export function taskReminderTime(
  task: Pick<Task, 'remindAt' | 'scheduledFor' | 'scheduledStart'>,
  day: DayKey,
  notify: boolean,
): { at: number; exact: boolean } | null {
  const chosen = stampMinuteOnDay(task.remindAt, day);
  if (chosen !== null) return { at: chosen, exact: true };
  if (task.remindAt || !notify || task.scheduledFor !== day) return null;
  const start = parseClockMinutes(task.scheduledStart);
  return start === null ? null : { at: start, exact: false };
}

/** When a task begins, or only its day if it has no time; undefined if that is not after its reminder. */
function startAfterReminder(
  { scheduledFor, scheduledStart }: Task,
  day: DayKey,
  minute: number,
): MinuteStamp | DayKey | undefined {
  if (!scheduledFor) return undefined;
  const start = parseClockMinutes(scheduledStart);
  if (start === null) return scheduledFor > day ? scheduledFor : undefined;
  const begins = stampOf(scheduledFor, start);
  return begins > stampOf(day, minute) ? begins : undefined;
}

const dayOfStamp = (stamp: string | null | undefined) => stamp?.trim().slice(0, 10);

/** The day on which a task reminds, if it does. */
const reminderDay = ({ remindAt, scheduledFor, scheduledStart }: Task) =>
  remindAt ? dayOfStamp(remindAt) : scheduledStart && scheduledFor;

/** The open tasks that may remind on each day, in the order of the plan. */
const remindingTasks = derivedGroups('tasks', () => (task) => {
  if (task.status !== 'open') return [];
  return [...new Set([reminderDay(task), dayOfStamp(task.followUpAt)])].filter((each) => !!each);
});

/** When somebody last set the time of a task or of its reminder. */
function timeSetAt({ createdAt, fieldAt = {} }: Pick<Task, 'createdAt' | 'fieldAt'>): IsoTime {
  const { scheduledFor = '', scheduledStart = '', remindAt = '' } = fieldAt;
  return [createdAt, scheduledFor, scheduledStart, remindAt].sort().at(-1) ?? createdAt;
}

/** In minutes. Somebody who has just set a time doesn't have to be told so soon that it is near. */
const freshMinutes = 5;

/**
 * When a task is announced that begins at a minute of a day. That is some time before, unless the person has only just
 * set its time then: it is announced when it begins, since it is announced only once. The next task of a series also
 * has a new time, but nobody has set it.
 */
export function announcedAt(
  plan: PlanDocument,
  task: Pick<Task, 'createdAt' | 'fieldAt' | 'repeat'>,
  day: DayKey,
  start: number,
): number {
  const prefs = reminderSettings(plan);
  const early = reminderFireMinute(start, prefs);
  if (task.repeat || isQuietMinute(start, prefs)) return early;
  const setAt = nowStamp(new Date(timeSetAt(task)));
  const isFresh = stampOf(day, early) <= shiftStamp(setAt, freshMinutes) && setAt < stampOf(day, start);
  return isFresh ? start : early;
}

function taskReminder(plan: PlanDocument, task: Task, date: DayKey): ReminderOccurrence | undefined {
  const time = taskReminderTime(task, date, taskNotifies(plan, task));
  if (!time) return undefined;
  const { at: atMinutes, exact } = time;
  const fireAt = exact ? atMinutes : announcedAt(plan, task, date, atMinutes);
  const subjectAt = startAfterReminder(task, date, atMinutes);
  return makeReminder({
    kind: 'task',
    objectId: task.id,
    date,
    atMinutes,
    fireAt,
    ...(subjectAt && { subjectAt }),
    ...(task.scheduledFor === date && !task.scheduledStart && { isForWholeDay: true }),
    setAt: timeSetAt(task),
    exact,
    title: task.title,
    body: subjectAt
      ? subjectText({ date, atMinutes, subjectAt }, stampToLocalDate(stampOf(date, fireAt)))
      : reminderLeadText(atMinutes, atMinutes - fireAt),
    url: '#today',
  });
}

/** The reminder of a task itself, on whichever day that is. */
function ownReminder(plan: PlanDocument, task: Task): ReminderOccurrence | undefined {
  const date = reminderDay(task);
  return date ? taskReminder(plan, task, date) : undefined;
}

/**
 * The day on which a task reminds, if it is open and its own day isn't over, or it has none. Its reminder then matters,
 * however long ago it came.
 */
export function reminderDayAhead(task: Task, today: DayKey): DayKey | null | undefined {
  const isOver = task.scheduledFor && task.scheduledFor < today;
  return task.status === 'open' && !isOver ? reminderDay(task) : undefined;
}

/** The reminders of tasks that are still ahead, from one day on and before another. */
export function remindersOfTasksAhead(
  plan: PlanDocument,
  from: DayKey,
  before: DayKey,
  today: DayKey,
): ReminderOccurrence[] {
  if (from >= before) return [];
  return plan.tasks.flatMap((task) => {
    const day = reminderDayAhead(task, today);
    const isPast = day && day >= from && day < before && !isArchivedItem(plan, task);
    return (isPast && taskReminder(plan, task, day)) || [];
  });
}

/** The open tasks that may also remind on later days of their series, all in one group. */
const repeatingTasks = derivedGroups('tasks', () => (task) => {
  const { status, repeat, remindRule } = task;
  const goesOn = status === 'open' && repeat && repeat.from !== 'completed';
  return goesOn && (remindRule || usualStart(task)) ? ['open'] : [];
});

/**
 * The reminders of an open task for the later days of its series, from a day on. It reminds on these as well, for as
 * long as nobody ticks it off.
 */
function* laterReminders(
  plan: PlanDocument,
  task: Task,
  from: DayKey,
): Generator<ReminderOccurrence & { seriesDay: DayKey }> {
  for (let day = laterDayOf(plan, task, from); day; day = laterDayOf(plan, task, addDays(day, 1))) {
    const reminder = ownReminder(plan, { ...task, ...occurrenceOn(task, day) });
    if (!reminder) return;
    const key = `task:${task.id}~${day}:${reminder.date}`;
    yield { ...reminder, key, seriesDay: day };
  }
}

/** The first reminder of an open task for a later day of its series that comes on a day or after it. */
export function nextLaterReminder(
  plan: PlanDocument,
  task: Task,
  from: DayKey,
): (ReminderOccurrence & { seriesDay: DayKey }) | undefined {
  for (const reminder of laterReminders(plan, task, from)) if (reminder.date >= from) return reminder;
  return undefined;
}

/** Whether the time of a reminder has come by a moment. */
export function hasFired({ date, fireAt }: ReminderOccurrence, moment: Date): boolean {
  return stampOf(date, fireAt) <= nowStamp(moment);
}

/** The reminders of an open task that have come by a moment: its own, and those for later days of its series. */
export function remindersUntil(
  plan: PlanDocument,
  task: Task,
  moment: Date,
): (ReminderOccurrence & { seriesDay?: DayKey })[] {
  const own = ownReminder(plan, task);
  const found = own && hasFired(own, moment) ? [own] : [];
  for (const reminder of laterReminders(plan, task, task.scheduledFor ?? '')) {
    if (!hasFired(reminder, moment)) break;
    found.push(reminder);
  }
  return found;
}

/**
 * The open task that a reminder was about which somebody has answered. If its own task was ticked off elsewhere, that
 * is the next one of the series, provided that it had reminded by then.
 */
export function remindedTask(plan: PlanDocument, id: string, answeredAt: Date): Task | undefined {
  const task = recordById(plan.tasks, id);
  if (task?.status === 'open') return task;
  const next = task?.repeat && seriesOf(plan, task).find(({ status }) => status === 'open');
  return next && remindersUntil(plan, next, answeredAt).length > 0 ? next : undefined;
}

/** The reminders of tasks that come on a day. Archived tasks have none. */
export function taskReminders(plan: PlanDocument, date: DayKey): ReminderOccurrence[] {
  const found: ReminderOccurrence[] = [];
  for (const task of remindingTasks(plan).get(date) ?? []) {
    if (isArchivedItem(plan, task)) continue;
    const { id: objectId, title } = task;
    const reminder = taskReminder(plan, task, date);
    if (reminder) found.push(reminder);
    const followUp = stampMinuteOnDay(task.followUpAt, date);
    if (followUp !== null) {
      const body = 'You asked to come back to this with Assistant.';
      const url = `#chat?followup=${encodeURIComponent(objectId)}`;
      found.push(
        makeReminder({
          kind: 'followup',
          objectId,
          date,
          atMinutes: followUp,
          exact: true,
          title,
          body,
          url,
        }),
      );
    }
  }
  for (const task of repeatingTasks(plan).get('open') ?? []) {
    if (isArchivedItem(plan, task)) continue;
    const later = nextLaterReminder(plan, task, date);
    if (later?.date !== date) continue;
    // A task that was put off can already remind at the same minute.
    const own = ownReminder(plan, task);
    if (own?.date !== date || own.fireAt !== later.fireAt) found.push(later);
  }
  return found;
}
