import { addDays, localDateKey, nowStamp, shiftStamp, stampOf } from '#foundation/dates.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import {
  dueWindowMinutes,
  isReminderStillDue,
  type ReminderKind,
  type ReminderOccurrence,
  remindersForDay,
} from './reminder-rules.ts';
import { isQuietMinute, reminderSettings } from './reminder-settings.ts';

/** Their matter outlasts the day; nobody plans yesterday any more. */
const lastingKinds: ReadonlySet<ReminderKind> = new Set(['task', 'followup', 'event']);

/** What came due after one moment, is too late to be shown at another, and was shown nowhere. */
export function missedReminders(plan: PlanDocument, since: Date, now: Date): ReminderOccurrence[] {
  const prefs = reminderSettings(plan);
  if (!prefs.enabled) return [];
  const from = nowStamp(since);
  const until = shiftStamp(nowStamp(now), -dueWindowMinutes);
  const today = localDateKey(now);
  return [addDays(today, -1), today].flatMap((day) =>
    remindersForDay(plan, day).filter((reminder) => {
      const { key, kind, exact, fireAt } = reminder;
      const firedAt = stampOf(day, fireAt);
      if (firedAt <= from || firedAt >= until || plan.notified?.[key]) return false;
      if (!exact && isQuietMinute(fireAt, prefs)) return false;
      return (day === today || lastingKinds.has(kind)) && isReminderStillDue(plan, reminder, now);
    }),
  );
}

/** Whether a reminder that has come due still waits, by its key: its matter is neither settled nor put off. */
export function isReminderOpen(plan: PlanDocument, key: string, now: Date): boolean {
  const reminder = remindersForDay(plan, key.slice(-10)).find((each) => each.key === key);
  if (!reminder || stampOf(reminder.date, reminder.fireAt) > nowStamp(now)) return false;
  return isReminderStillDue(plan, reminder, now);
}
