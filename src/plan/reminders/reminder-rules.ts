import type { DayKey, IsoTime, MinuteStamp } from '#foundation/basic-types.ts';
import {
  addDays,
  dateKeyOf,
  daysBetween,
  minutesOf,
  nowStamp,
  shiftStamp,
  stampBefore,
  stampOf,
} from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import { surroundings, track } from '#foundation/signals.ts';
import { planEvents } from '#plan/calendar/calendar-events.ts';
import { isLocalCalendarId } from '#plan/calendar/calendar-sources.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import { derived } from '#plan/document/derived.ts';
import type { Habit } from '#plan/document/habit-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { habitTimeOnDay } from '#plan/habits/habit-day-plan.ts';
import { habitEntryState } from '#plan/habits/habit-marks.ts';
import { isHabitPaused, isHabitTracking } from '#plan/habits/habit-rules.ts';
import { habitsInUse } from '#plan/habits/habits-on-pages.ts';
import { isRecapDue } from '#plan/planning/recap-due.ts';
import { isPlanReminderOn, type PlanReminderKind, planReminderSettings } from './plan-reminders.ts';
import { hasFired, nextLaterReminder, taskReminders } from './reminded-tasks.ts';
import { makeReminder, type ReminderOccurrence } from './reminder-occurrence.ts';
import { reminderSettings } from './reminder-settings.ts';
import { allDayReminderText, eventReminderText, parseClockMinutes } from './reminder-texts.ts';

/** The time at which a habit is planned on a day, if it reminds of that. */
function remindedHabitTime(plan: PlanDocument, habit: Habit, date: DayKey): number | null {
  const isReminding = habit.remind && isHabitTracking(habit) && !isHabitPaused(habit, date);
  return isReminding ? parseClockMinutes(habitTimeOnDay(plan, habit, date)) : null;
}

function habitReminders(plan: PlanDocument, date: DayKey): ReminderOccurrence[] {
  return habitsInUse(plan).flatMap((habit) => {
    const at = remindedHabitTime(plan, habit, date);
    if (at === null) return [];
    return makeReminder({
      kind: 'habit',
      objectId: habit.id,
      date,
      atMinutes: at,
      fireAt: Math.max(0, at - Math.max(0, habit.remindOffset ?? 0)),
      exact: true,
      title: habit.label,
      body: 'Your habit for today.',
      url: '#today',
    });
  });
}

/** All-day events remind as if they began at this time. */
export const allDayStart = '09:00';

/** When an event reminds, by the minutes before it. All-day events always do so at the same time of day. */
function eventReminderStamps({ date, start, reminders }: CalendarEvent): Map<number, MinuteStamp> {
  const minute = parseClockMinutes(start || allDayStart);
  if (minute === null || !reminders) return new Map();
  const begins = stampOf(date, minute);
  return new Map(
    reminders.map((before) => [before, start ? stampBefore(begins, before) : shiftStamp(begins, -before)]),
  );
}

/**
 * The reminders of the plan's own events, by the day on which they fire. Their texts are written only when they are
 * needed.
 */
const eventReminderTimes = derived((plan) => {
  // In another time zone, the clock changes on other days.
  track(surroundings);
  const days = new Map<
    DayKey,
    {
      id: string;
      title: string;
      subjectAt: MinuteStamp | DayKey;
      setAt: IsoTime | undefined;
      at: MinuteStamp;
      before: number;
      text: () => string;
    }[]
  >();
  for (const event of planEvents(plan)) {
    const { id, sourceId, title, date, start, reminders, syncedAt: setAt } = event;
    if (!isLocalCalendarId(sourceId) || !reminders?.length) continue;
    const subjectAt = start ? stampOf(date, minutesOf(start)) : date;
    for (const [before, at] of eventReminderStamps(event)) {
      const day = at.slice(0, 10);
      const text = () =>
        start ? eventReminderText(start, before) : allDayReminderText(daysBetween(day, date));
      const time = { id, title, subjectAt, setAt, at, before, text };
      const times = days.get(day);
      if (times) times.push(time);
      else days.set(day, [time]);
    }
  }
  return days;
});

function eventReminders(plan: PlanDocument, date: DayKey): ReminderOccurrence[] {
  return (eventReminderTimes(plan).get(date) ?? []).map(({ id, title, subjectAt, setAt, at, before, text }) =>
    makeReminder({
      key: `event:${id}~${before}:${date}`,
      kind: 'event',
      objectId: id,
      date,
      atMinutes: minutesOf(at.slice(11)),
      subjectAt,
      setAt,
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
    return makeReminder({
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
      makeReminder({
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

/** Whether a reminder is still needed for the thing that it is about. */
export function isReminderStillDue(
  plan: PlanDocument,
  reminder: ReminderOccurrence,
  moment: Date = new Date(),
): boolean {
  const { kind, objectId, date, key } = reminder;
  switch (kind) {
    case 'recap': {
      const recap = recordById(plan.recaps, objectId);
      if (!recap || (recap.lastRunAt && dateKeyOf(recap.lastRunAt) === date)) return false;
      return isRecapDue(recap, moment);
    }
    case 'plan':
      return planReminders(plan, date).some((each) => each.key === key);
    case 'event': {
      const event = recordById(plan.events, objectId);
      if (!event?.reminders?.length) return false;
      const firedAt = stampOf(date, reminder.fireAt);
      const following = [...eventReminderStamps(event).values()].filter((at) => at > firedAt);
      // Of several reminders, the last one is enough. One that was over when its event was added leaves it to the next.
      const wasOver = event.syncedAt && firedAt <= nowStamp(new Date(event.syncedAt));
      return !following.some((at) => wasOver || at <= nowStamp(moment));
    }
    case 'habit': {
      const habit = recordById(plan.habits, objectId);
      if (!habit || remindedHabitTime(plan, habit, date) === null) return false;
      return habitEntryState(plan, habit.id, date) !== 'done';
    }
    case 'task': {
      const task = recordById(plan.tasks, objectId);
      if (task?.status !== 'open') return false;
      // Once a repeating task has reminded again, that reminder is enough.
      const later = nextLaterReminder(plan, task, addDays(date, 1));
      return !later || !hasFired(later, moment);
    }
    default:
      return recordById(plan.tasks, objectId)?.status === 'open';
  }
}
