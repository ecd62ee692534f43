import type { CalendarEvent } from '#plan/document/calendar-types.ts';

/** The records with only one for each id: the last of those that share it. */
export function keepLastById<T extends { id: string }>(records: readonly T[]): readonly T[] {
  const last = new Map(records.map((record) => [record.id, record]));
  return last.size === records.length ? records : records.filter((record) => last.get(record.id) === record);
}

// The keys are sorted, so that equal events give equal texts however they were put together.
function eventText({ syncedAt: _, ...event }: CalendarEvent): string {
  return JSON.stringify(event, (_key, value) =>
    value && typeof value === 'object' && !Array.isArray(value)
      ? Object.fromEntries(Object.entries(value).sort(([a], [b]) => (a < b ? -1 : 1)))
      : value,
  );
}

/** Whether two lists hold the same events, in whatever order and whenever they were fetched. */
export function sameEventList(one: readonly CalendarEvent[], other: readonly CalendarEvent[]): boolean {
  if (one.length !== other.length) return false;
  // Most events are the very same objects in both lists, and one that was added or removed is found by its id. So few
  // events have to be compared as text.
  const rest = without(one, other);
  const otherRest = without(other, one);
  const ids = new Set(otherRest.map((event) => event.id));
  if (rest.length !== otherRest.length || rest.some((event) => !ids.has(event.id))) return false;
  const texts = otherRest.map(eventText).sort();
  return rest
    .map(eventText)
    .sort()
    .every((text, index) => text === texts[index]);
}

function without(events: readonly CalendarEvent[], left: readonly CalendarEvent[]): CalendarEvent[] {
  const out = new Set(left);
  return events.filter((event) => !out.has(event));
}
