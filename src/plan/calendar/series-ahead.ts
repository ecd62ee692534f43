import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, hoursOf, monthEnd, monthStart, todayKey } from '#foundation/dates.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import { derived } from '#plan/document/derived.ts';
import { seriesCopyId } from '#plan/document/ids.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { shownDays } from './event-hours.ts';
import { makeSeriesCopy } from './own-events.ts';
import { expandRecurrence, seriesHorizonDays } from './series-days.ts';

const storedCopies = derived(
  (plan): ReadonlySet<string> => new Set(plan.events.flatMap(({ id, seriesId }) => (seriesId ? [id] : []))),
);

const eventsOfMonth = derived(
  (plan, month: DayKey, storedUntil: DayKey): ReadonlyMap<DayKey, readonly CalendarEvent[]> => {
    const stored = storedCopies(plan);
    const days = new Map<DayKey, CalendarEvent[]>();
    for (const series of plan.localSeries ?? []) {
      const changedAt = series.updatedAt ?? series.createdAt;
      // An event on the last days of the month before may go on into this one.
      const first = addDays(month, -Math.floor(hoursOf(series.lateEnd ?? '') / 24));
      for (const day of expandRecurrence(series.recurrence, series.date, monthEnd(month), first)) {
        const id = seriesCopyId(series.id, day);
        // A copy deleted since the series last changed stays deleted.
        const isDeleted = series.skip?.includes(day) || (plan.tombs?.[id] ?? '') >= changedAt;
        if (day <= storedUntil || isDeleted || stored.has(id)) continue;
        for (const shown of shownDays(makeSeriesCopy(series, id, day, changedAt))) {
          days.set(shown.date, [...(days.get(shown.date) ?? []), shown]);
        }
      }
    }
    return days;
  },
);

/**
 * The events that repeating events of the plan's own calendar have on a day so far ahead that no copies are stored for
 * it yet. An operation that changes one of them has to store it first.
 */
export function eventsAhead(plan: PlanDocument, day: DayKey): readonly CalendarEvent[] {
  const storedUntil = addDays(todayKey(), seriesHorizonDays);
  if (day <= storedUntil) return [];
  return eventsOfMonth(plan, monthStart(day), storedUntil).get(day) ?? [];
}
