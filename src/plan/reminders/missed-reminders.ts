import type { DayKey } from '#foundation/basic-types.ts';
import {
  addDays,
  daysBetween,
  localDateKey,
  nowStamp,
  shiftStamp,
  stampOf,
  todayKey,
} from '#foundation/dates.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import {
  dueWindowMinutes,
  isReminderStillDue,
  type ReminderKind,
  type ReminderOccurrence,
  remindersForDay,
  wasTold,
} from './reminder-rules.ts';
import { isQuietMinute, reminderSettings } from './reminder-settings.ts';

/**
 * For how many days after its own day, or that of what it is about, a reminder may still matter. Kinds that are not listed
 * only matter on their day: nobody plans yesterday any more.
 */
const lastingDays: Readonly<Partial<Record<ReminderKind, number>>> = {
  task: 7,
  followup: 7,
  event: 1,
  habit: 1,
};

function isTooLate({ kind, date, subjectAt = date }: ReminderOccurrence, today: DayKey): boolean {
  return daysBetween(subjectAt.slice(0, 10), today) > (lastingDays[kind] ?? 0);
}

/** The days whose reminders may still be reported as missed, including today. */
export function daysOfMissed(today: DayKey = todayKey()): DayKey[] {
  return Array.from({ length: 8 }, (_, index) => addDays(today, index - 7));
}

/**
 * The reminders that came due after `since`, are too late to be shown as usual at `now`, and were not shown anywhere.
 */
export function missedReminders(plan: PlanDocument, since: Date, now: Date): ReminderOccurrence[] {
  const prefs = reminderSettings(plan);
  if (!prefs.enabled) return [];
  const from = nowStamp(since);
  const until = shiftStamp(nowStamp(now), -dueWindowMinutes);
  const today = localDateKey(now);
  const days = daysOfMissed(today).filter((day) => day >= from.slice(0, 10));
  return days.flatMap((day) =>
    remindersForDay(plan, day).filter((reminder) => {
      const { exact, fireAt } = reminder;
      const firedAt = stampOf(day, fireAt);
      if (firedAt <= from || firedAt >= until || wasTold(plan, reminder)) return false;
      if (!exact && isQuietMinute(fireAt, prefs)) return false;
      return !isTooLate(reminder, today) && isReminderStillDue(plan, reminder, now);
    }),
  );
}

/**
 * Whether a reminder that has come due is still open, given by its key: its subject is neither settled nor put off. Once
 * somebody has seen it, it is also over with its subject. Nobody has to see that they should have planned yesterday.
 */
export function isReminderOpen(plan: PlanDocument, key: string, now: Date, isSeen = false): boolean {
  const reminder = remindersForDay(plan, key.slice(-10)).find((each) => each.key === key);
  if (!reminder || stampOf(reminder.date, reminder.fireAt) > nowStamp(now)) return false;
  const { kind } = reminder;
  // Tasks are never over, only settled.
  const isTask = kind === 'task' || kind === 'followup';
  const canBeOver = kind === 'plan' || kind === 'recap' || (isSeen && !isTask);
  if (canBeOver && isTooLate(reminder, localDateKey(now))) return false;
  return isReminderStillDue(plan, reminder, now);
}
