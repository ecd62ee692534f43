import type { DayKey, IsoTime, MinuteStamp } from '#foundation/basic-types.ts';
import { addDays, dateKeyOf, minuteOnClock, nowStamp, stampOf, todayKey } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import { planEvents } from '#plan/calendar/calendar-events.ts';
import { isLocalCalendarId } from '#plan/calendar/calendar-sources.ts';
import { derived, derivedGroups } from '#plan/document/derived.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { habitTime } from '#plan/habits/habit-day-plan.ts';
import { habitEntryState, isHabitSkipped } from '#plan/habits/habit-marks.ts';
import { isHabitDue, isHabitTracking } from '#plan/habits/habit-rules.ts';
import { isRecapDue } from '#plan/planning/recap-due.ts';
import { taskNotifies } from '#plan/tasks/start-notifications.ts';
import { isPlanReminderOn, type PlanReminderKind, planReminderSettings } from './plan-reminders.ts';
import { isQuietMinute, reminderFireMinute, reminderSettings } from './reminder-settings.ts';
import {
  allDayReminderText,
  eventReminderText,
  parseClockMinutes,
  reminderLeadText,
  stampMinuteOnDay,
} from './reminder-texts.ts';

export type ReminderKind = 'task' | 'followup' | 'habit' | 'event' | 'recap' | 'plan';

/** One reminder on one day. Its minutes are counted from midnight in the plan's time zone. */
export interface ReminderOccurrence {
  /** "<kind>:<objectId>:<day>", the same on every device; events write "<objectId>~<minutes before>". */
  key: string;
  kind: ReminderKind;
  objectId: string;
  date: DayKey;
  /** The minute that the reminder is about, and the one at which it fires. */
  atMinutes: number;
  fireAt: number;
  /**
   * When the thing begins that a reminder is about, if the reminder comes earlier, perhaps by days. Only a day if it has
   * no time. Events always have this.
   */
  subjectAt?: MinuteStamp | DayKey;
  /** Whether the person chose exactly this time, so that the quiet night does not hold it back. */
  exact: boolean;
  title: string;
  body: string;
  /** What a tap opens. */
  url: string;
}

function occurrence(
  fields: Omit<ReminderOccurrence, 'key' | 'fireAt'> & { key?: string; fireAt?: number },
): ReminderOccurrence {
  const { kind, objectId, date, atMinutes, fireAt = atMinutes } = fields;
  return { key: `${kind}:${objectId}:${date}`, ...fields, fireAt: minuteOnClock(date, fireAt) };
}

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

/** The open tasks that may remind on each day, in the order of the plan. */
const remindingTasks = derivedGroups('tasks', () => (task) => {
  if (task.status !== 'open') return [];
  const day = task.remindAt ? dayOfStamp(task.remindAt) : task.scheduledStart && task.scheduledFor;
  return [...new Set([day, dayOfStamp(task.followUpAt)])].filter((each) => !!each);
});

function taskReminders(plan: PlanDocument, date: DayKey): ReminderOccurrence[] {
  const prefs = reminderSettings(plan);
  const found: ReminderOccurrence[] = [];
  for (const task of remindingTasks(plan).get(date) ?? []) {
    const { id: objectId, title } = task;
    const time = taskReminderTime(task, date, taskNotifies(plan, task));
    if (time) {
      const { at: atMinutes, exact } = time;
      const fireAt = exact ? atMinutes : reminderFireMinute(atMinutes, prefs);
      const body = reminderLeadText(atMinutes, atMinutes - fireAt);
      const subjectAt = startAfterReminder(task, date, atMinutes);
      found.push(
        occurrence({
          kind: 'task',
          objectId,
          date,
          atMinutes,
          fireAt,
          ...(subjectAt && { subjectAt }),
          exact,
          title,
          body,
          url: '#today',
        }),
      );
    }
    const followUp = stampMinuteOnDay(task.followUpAt, date);
    if (followUp !== null) {
      const body = 'You asked to come back to this with Assistant.';
      const url = `#chat?followup=${encodeURIComponent(objectId)}`;
      found.push(
        occurrence({ kind: 'followup', objectId, date, atMinutes: followUp, exact: true, title, body, url }),
      );
    }
  }
  return found;
}

function habitReminders(plan: PlanDocument, date: DayKey): ReminderOccurrence[] {
  return plan.habits.flatMap((habit) => {
    const at = habit.remind && isHabitTracking(habit) ? parseClockMinutes(habitTime(habit)) : null;
    if (at === null || !isHabitDue(plan, habit, date) || isHabitSkipped(plan, habit.id, date)) return [];
    return occurrence({
      kind: 'habit',
      objectId: habit.id,
      date,
      atMinutes: at,
      fireAt: Math.max(0, at - Math.max(0, habit.remindOffset ?? 0)),
      exact: false,
      title: habit.label,
      body: 'Your habit for today.',
      url: '#today',
    });
  });
}

/** All-day events are announced as if they began at nine. */
const allDayMinute = 9 * 60;

/**
 * The reminders of the plan's own events, by the day on which they fire. Their texts are written only when they are
 * needed.
 */
const eventReminderTimes = derived((plan) => {
  const days = new Map<
    DayKey,
    {
      id: string;
      title: string;
      subjectAt: MinuteStamp | DayKey;
      at: number;
      before: number;
      text: () => string;
    }[]
  >();
  for (const { id, sourceId, title, date, start, reminders } of planEvents(plan)) {
    if (!isLocalCalendarId(sourceId) || !reminders?.length) continue;
    const minute = start ? parseClockMinutes(start) : allDayMinute;
    if (minute === null) continue;
    const subjectAt = start ? stampOf(date, minute) : date;
    for (const before of new Set(reminders)) {
      const daysBefore = -Math.floor((minute - before) / 1440);
      const text = () => (start ? eventReminderText(start, before) : allDayReminderText(daysBefore));
      const day = daysBefore ? addDays(date, -daysBefore) : date;
      const time = { id, title, subjectAt, at: minute - before + daysBefore * 1440, before, text };
      const times = days.get(day);
      if (times) times.push(time);
      else days.set(day, [time]);
    }
  }
  return days;
});

function eventReminders(plan: PlanDocument, date: DayKey): ReminderOccurrence[] {
  return (eventReminderTimes(plan).get(date) ?? []).map(({ id, title, subjectAt, at, before, text }) =>
    occurrence({
      key: `event:${id}~${before}:${date}`,
      kind: 'event',
      objectId: id,
      date,
      atMinutes: at,
      subjectAt,
      exact: true,
      title,
      body: text(),
      url: '#calendar',
    }),
  );
}

/**
 * Recaps have a reminder every day at their hour. Whether the recap is really due is decided by `isReminderStillDue`.
 */
function recapReminders(plan: PlanDocument, date: DayKey): ReminderOccurrence[] {
  if (reminderSettings(plan).recaps !== true) return [];
  return plan.recaps.flatMap(({ id, name, enabled, hourOfDay }) => {
    if (!enabled || !hourOfDay || hourOfDay < 0) return [];
    return occurrence({
      kind: 'recap',
      objectId: id,
      date,
      atMinutes: hourOfDay * 60,
      exact: false,
      title: name,
      body: 'Twenty minutes, and it is over when you say it is.',
      url: '#recaps',
    });
  });
}

const planReminderTexts: readonly { which: PlanReminderKind; title: string; what: string; tab: string }[] = [
  { which: 'day', title: 'Plan your day', what: 'today', tab: 'today' },
  { which: 'tomorrow', title: 'Plan tomorrow', what: 'tomorrow', tab: 'tomorrow' },
  { which: 'week', title: 'Plan the week', what: 'the week', tab: 'week' },
  { which: 'month', title: 'Plan the month', what: 'the month', tab: 'month' },
];

/** The reminders on a day to plan something that has not been planned yet. */
export function planReminders(plan: PlanDocument, day: DayKey): ReminderOccurrence[] {
  const prefs = planReminderSettings(plan);
  return planReminderTexts
    .filter(({ which }) => isPlanReminderOn(plan, which, day))
    .map(({ which, title, what, tab }) =>
      occurrence({
        kind: 'plan',
        objectId: which,
        date: day,
        atMinutes: prefs[which].at,
        exact: true,
        title,
        body: `You haven't planned ${what} yet. Tap to plan.`,
        url: `#planner?q=${tab}`,
      }),
    );
}

/** Every reminder that fires on a day, sorted by the minute that it is about. */
export function remindersForDay(plan: PlanDocument, day: DayKey): ReminderOccurrence[] {
  return [
    ...taskReminders(plan, day),
    ...habitReminders(plan, day),
    ...eventReminders(plan, day),
    ...recapReminders(plan, day),
    ...planReminders(plan, day),
  ].sort((a, b) => a.atMinutes - b.atMinutes);
}

type Told = Pick<ReminderOccurrence, 'key' | 'date' | 'fireAt'>;

/**
 * The mark in the plan that says that a reminder was shown. It contains the minute, so a reminder that moves to another
 * minute is shown again.
 */
export function toldMark({ key, date, fireAt }: Told): string {
  return `${key.slice(0, -date.length - 1)}~${fireAt}:${date}`;
}

/** Whether a reminder was shown on any device. */
export function wasTold({ notified }: PlanDocument, reminder: Told): boolean {
  if (notified[toldMark(reminder)]) return true;
  // Earlier builds did not store the minute, so their mark says nothing about reminders that came due later that day.
  const at = notified[reminder.key];
  return at ? stampOf(reminder.date, reminder.fireAt) <= nowStamp(new Date(at)) : false;
}

/** In minutes: a reminder that was missed for longer than this is not shown late. */
export const dueWindowMinutes = 10;

/** The reminders to show at a minute of a day: due, not shown before, and not held back by the quiet night. */
export function dueReminders(
  plan: PlanDocument,
  minute: number,
  day: DayKey = todayKey(),
): ReminderOccurrence[] {
  const prefs = reminderSettings(plan);
  if (!prefs.enabled) return [];
  const quiet = isQuietMinute(minute, prefs);
  const due = remindersForDay(plan, day).filter((reminder) => {
    const { exact, fireAt } = reminder;
    const isNow = fireAt <= minute && minute <= fireAt + dueWindowMinutes;
    return isNow && (exact || !quiet) && !wasTold(plan, reminder);
  });
  // Just after midnight, reminders from the end of the day before can still be shown.
  return minute < dueWindowMinutes ? [...dueReminders(plan, minute + 1440, addDays(day, -1)), ...due] : due;
}

/** Whether a reminder is still needed for the thing that it is about. */
export function isReminderStillDue(
  plan: PlanDocument,
  { kind, objectId, date, key }: Pick<ReminderOccurrence, 'kind' | 'objectId' | 'date' | 'key'>,
  moment: Date = new Date(),
): boolean {
  switch (kind) {
    case 'recap': {
      const recap = recordById(plan.recaps, objectId);
      if (!recap || (recap.lastRunAt && dateKeyOf(recap.lastRunAt) === date)) return false;
      return isRecapDue(recap, moment);
    }
    case 'plan':
      return planReminders(plan, date).some((reminder) => reminder.key === key);
    case 'event':
      return Boolean(recordById(plan.events, objectId)?.reminders?.length);
    case 'habit': {
      const habit = recordById(plan.habits, objectId);
      if (!habit?.remind || !isHabitDue(plan, habit, date)) return false;
      const state = habitEntryState(plan, habit.id, date);
      return state !== 'done' && state !== 'skipped';
    }
    default:
      return recordById(plan.tasks, objectId)?.status === 'open';
  }
}

/** The marks of shown reminders that belong to a day. */
export function notifiedOfDay(
  notified: Readonly<Record<string, IsoTime>> | undefined,
  day: DayKey = todayKey(),
): Record<string, IsoTime> {
  return Object.fromEntries(Object.entries(notified ?? {}).filter(([key]) => key.endsWith(`:${day}`)));
}
