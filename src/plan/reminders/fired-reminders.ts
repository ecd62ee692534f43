import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, minutesNow, todayKey } from '#foundation/dates.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { remindersForDay } from './reminder-rules.ts';

/** A minute of a day, in the plan's zone. */
export interface ReminderMoment {
  day: DayKey;
  minutes: number;
}

/** When the reminders of each thing fired last: "<kind>:<id>" to "<day>@<minute>". */
export type FiredReminders = ReadonlyMap<string, string>;

const minutesOfDay = 1440;

export function reminderNow(): ReminderMoment {
  return { day: todayKey(), minutes: minutesNow() };
}

/** The reminders of yesterday and today that have fired by a moment; their notifications may still be shown. */
export function firedReminders(plan: PlanDocument, now: ReminderMoment = reminderNow()): FiredReminders {
  const firedUntil = (day: DayKey, limit: number) =>
    remindersForDay(plan, day)
      .filter(({ fireAt }) => fireAt >= 0 && fireAt <= limit)
      .map(({ kind, objectId, fireAt }) => [`${kind}:${objectId}`, `${day}@${fireAt}`] as const);
  return new Map([...firedUntil(addDays(now.day, -1), minutesOfDay), ...firedUntil(now.day, now.minutes)]);
}

/** What has fired and no longer stands as it did, by kind: its notifications tell something that is not so. */
export function changedReminders(before: FiredReminders, after: FiredReminders): Map<string, string[]> {
  const changed = new Map<string, string[]>();
  for (const [key, fired] of before) {
    if (after.get(key) === fired) continue;
    const kind = key.split(':', 1)[0] ?? '';
    changed.set(kind, [...(changed.get(kind) ?? []), key.slice(kind.length + 1)]);
  }
  return changed;
}
