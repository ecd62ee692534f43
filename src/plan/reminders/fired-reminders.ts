import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, minutesNow, todayKey } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { isAlarmObjectOpen, parseReminderKey } from './alarm-rules.ts';
import { wasClosed } from './due-reminders.ts';
import { isReminderStillDue, remindersForDay } from './reminder-rules.ts';

/** A minute of a day, in the plan's zone. */
export interface ReminderMoment {
  day: DayKey;
  minutes: number;
}

/** When the last reminder of each thing fired: from "<kind>:<id>" to "<day>@<minute>". */
export type FiredReminders = ReadonlyMap<string, string>;

const minutesOfDay = 1440;

/** What identifies the subject of a reminder on phones: its kind and id and, for an event, the minutes before it. */
function thingOf(key: string): string {
  const { kind, objectId } = parseReminderKey(key);
  return `${kind}:${objectId}`;
}

export function reminderNow(): ReminderMoment {
  return { day: todayKey(), minutes: minutesNow() };
}

/**
 * The reminders of yesterday and today that have fired by a given moment and still matter. Their notifications may
 * still be shown.
 */
export function firedReminders(plan: PlanDocument, now: ReminderMoment = reminderNow()): FiredReminders {
  const firedUntil = (day: DayKey, limit: number) =>
    remindersForDay(plan, day)
      .filter((reminder) => reminder.fireAt <= limit && !wasClosed(plan, reminder))
      .filter((reminder) => isReminderStillDue(plan, reminder))
      .map(({ key, fireAt }) => [thingOf(key), `${day}@${fireAt}`] as const);
  return new Map([...firedUntil(addDays(now.day, -1), minutesOfDay), ...firedUntil(now.day, now.minutes)]);
}

/** The reminders that have fired and have changed since, by kind. Their notifications are no longer true. */
export function changedReminders(before: FiredReminders, after: FiredReminders): Map<string, string[]> {
  const changed = new Map<string, string[]>();
  for (const [key, fired] of before) {
    if (after.get(key) === fired) continue;
    const kind = key.split(':', 1)[0] ?? '';
    changed.set(kind, [...(changed.get(kind) ?? []), key.slice(kind.length + 1)]);
  }
  return changed;
}

/**
 * Which of the things with a notification on a phone are settled, were closed on another device, or are only due later,
 * by kind.
 */
export function staleReminders(
  plan: PlanDocument,
  shown: readonly { kind: string; objectId: string }[],
  now: ReminderMoment = reminderNow(),
): Map<string, string[]> {
  const stale = new Map<string, string[]>();
  if (shown.length === 0) return stale;
  const fired = firedReminders(plan, now);
  const ofToday = new Set(remindersForDay(plan, now.day).map(({ key }) => thingOf(key)));
  const isStale = (kind: string, id: string): boolean => {
    if (!isAlarmObjectOpen(plan, kind, id, now.day)) return true;
    const key = `${kind}:${id}`;
    if (kind === 'habit' && !ofToday.has(key)) return true;
    if (fired.has(key)) return false;
    if (kind !== 'task' && kind !== 'followup') return ofToday.has(key);
    // A reminder that rings on the day before its task stays until the task is done.
    const day = recordById(plan.tasks, id)?.scheduledFor ?? '';
    return day > now.day || (day === now.day && ofToday.has(key));
  };
  for (const { kind, objectId: id } of shown) {
    if (id && isStale(kind, id)) stale.set(kind, [...(stale.get(kind) ?? []), id]);
  }
  return stale;
}
