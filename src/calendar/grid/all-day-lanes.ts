import type { CalendarEvent } from '#plan/document/calendar-types.ts';

/** One day of an all-day event. */
export interface AllDayPiece {
  event: CalendarEvent;
  /** On how many of the shown days the event continues, including this one. 0 if it started on an earlier shown day. */
  span: number;
}

/** An event of several days is stored once per day. This key is the same for all of them. */
const eventOf = ({ id, sourceId }: CalendarEvent) => `${sourceId} ${id.split('::', 1)[0]}`;

/**
 * Arranges all-day events in lanes that run through all shown days, so that a trip is one bar. Returns the lanes of
 * each day. Some of them may be empty.
 */
export function allDayLanes(days: readonly (readonly CalendarEvent[])[]): (AllDayPiece | undefined)[][] {
  const daysOfKeys = days.map((events) => new Set(events.map(eventOf)));
  let before: string[] = [];
  return days.map((events, day) => {
    const lanes: (AllDayPiece | undefined)[] = [];
    const keys: string[] = [];
    const put = (lane: number, event: CalendarEvent, span: number) => {
      lanes[lane] = { event, span };
      keys[lane] = eventOf(event);
    };
    const isNew = (event: CalendarEvent) => !before.includes(eventOf(event));
    for (const event of events) if (!isNew(event)) put(before.indexOf(eventOf(event)), event, 0);
    for (const event of events.filter(isNew)) {
      const end = daysOfKeys.findIndex((keysThen, at) => at > day && !keysThen.has(eventOf(event)));
      let lane = 0;
      while (lanes[lane]) lane++;
      put(lane, event, (end < 0 ? days.length : end) - day);
    }
    before = keys;
    return Array.from(lanes);
  });
}
