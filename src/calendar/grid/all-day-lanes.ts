import type { CalendarEvent } from '#plan/document/calendar-types.ts';

/** One day of something that lasts all day. */
export interface AllDayPiece {
  event: CalendarEvent;
  /** How many of the days shown it lasts from this one on; none when it began on an earlier one of them. */
  span: number;
}

/** Events that last several days are stored once for each of them. */
const eventOf = ({ id, sourceId }: CalendarEvent) => `${sourceId} ${id.split('::', 1)[0]}`;

/**
 * Puts what lasts all day into lanes that go through all days shown, so that a trip is one bar. Gives the lanes of each
 * day, some of which may be empty there.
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
