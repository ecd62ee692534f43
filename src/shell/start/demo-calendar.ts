import type { ClockTime, DayKey, Weekday } from '#foundation/basic-types.ts';
import { addDays, todayKey, weekdayOf } from '#foundation/dates.ts';
import type { CalendarEvent, CalendarSource } from '#plan/document/calendar-types.ts';
import type { PlanStore } from '#store/plan-store.ts';

// The calendar of the sample plan, with events that a real person could have.

type Times = readonly [start: ClockTime, end: ClockTime];

/** An event on some days of a week. 0 is Monday. Without times, it lasts all day. */
interface SampleEvent {
  title: string;
  days: readonly number[];
  times?: Times;
  /** Whether the event is only in the current week. */
  isOnce?: boolean;
}

const atWork: readonly SampleEvent[] = [
  { title: 'Stand-up', days: [0, 1, 2, 3, 4], times: ['09:15', '09:45'] },
  { title: 'Sprint planning', days: [0], times: ['10:00', '11:30'] },
  { title: 'One on one with Dana', days: [1], times: ['11:00', '11:30'] },
  { title: 'Design review', days: [2], times: ['13:30', '15:00'] },
  { title: 'Show and tell', days: [4], times: ['14:00', '15:00'] },
];

const ofFamily: readonly SampleEvent[] = [
  { title: 'Leo’s swimming', days: [1], times: ['16:30', '17:15'] },
  { title: 'Cabin by the lake', days: [4, 5, 6], isOnce: true },
];

const weeksAround = [-7, 0, 7, 14];

function addSources(store: PlanStore, syncedAt: string): void {
  const source = (id: string, name: string, hue: number): CalendarSource => ({
    id,
    name,
    hue,
    enabled: true,
    consumesCapacity: true,
  });
  Object.assign(store.data.calendar, {
    connectedAs: 'Sample calendars',
    lastSyncedAt: syncedAt,
    sources: [
      ...store.data.calendar.sources,
      source('demo-family', 'Family', 140),
      source('demo-work', 'Work', 220),
    ],
  });
}

/** Adds the events of a family and a work calendar, as if they had been synced. */
function addFetchedEvents(store: PlanStore, monday: DayKey, syncedAt: string): void {
  const add = (sourceId: string, title: string, date: DayKey, times?: Times) => {
    const [start, end] = times ?? [null, null];
    const event: CalendarEvent = {
      // The days of one event are recognised by the common part of their ids.
      id: times ? `demo-ev-${title}-${date}` : `demo-ev-${title}::${date}`,
      sourceId,
      title,
      date,
      start,
      end,
      allDay: !times,
      free: false,
      seriesId: null,
      eventType: 'default',
      location: null,
      description: null,
      syncedAt,
    };
    store.data.events.push(event);
  };
  const addWeeks = (sourceId: string, events: readonly SampleEvent[]) => {
    for (const { title, days, times, isOnce } of events) {
      const dates = (isOnce ? [0] : weeksAround).flatMap((week) => days.map((day) => week + day));
      for (const offset of dates) add(sourceId, title, addDays(monday, offset), times);
    }
  };
  addWeeks('demo-work', atWork);
  addWeeks('demo-family', ofFamily);
  add('demo-family', 'School trip', addDays(todayKey(), 5));
}

/**
 * Adds events of the person's own calendar. These can be moved and changed, so everything that a visitor might want to
 * try that with is here.
 */
function addOwnEvents(store: PlanStore, monday: DayKey): void {
  const weekly = (title: string, day: number, [start, end]: Times, code: string) =>
    store.addLocalSeries({
      title,
      date: addDays(monday, day - 7),
      start,
      end,
      recurrence: [`RRULE:FREQ=WEEKLY;BYDAY=${code}`],
    });
  weekly('Run with Sam', 3, ['07:00', '07:45'], 'TH');
  weekly('Cello lesson', 1, ['18:00', '18:45'], 'TU');
  const once = (title: string, date: DayKey, [start, end]: Times) =>
    store.addLocalEvent({ title, date, start, end });
  once('Call with the printers', addDays(monday, 2), ['14:00', '14:45']);
  once('Budget for next year', addDays(monday, 3), ['10:30', '12:00']);
  once('Interview', addDays(monday, 3), ['11:00', '12:00']);
  once('Film night', addDays(monday, 5), ['21:30', '00:30']);
  // On every weekday, there is an event today and one soon.
  const today = todayKey();
  once('Dinner at Grandma’s', today, ['18:00', '19:00']);
  once('Dentist with Leo', addDays(today, 2), ['10:30', '11:15']);
  once('Team evening', addDays(today, 3), ['19:00', '20:00']);
}

/** Adds calendars with events around today, and the dedicated zones. */
export function addDemoCalendar(store: PlanStore, zones: { work: string; study: string }): void {
  const syncedAt = new Date().toISOString();
  const monday = addDays(todayKey(), -((weekdayOf(todayKey()) + 6) % 7));
  addSources(store, syncedAt);
  addFetchedEvents(store, monday, syncedAt);
  addOwnEvents(store, monday);

  const addZone = (
    name: string,
    hue: number,
    days: readonly Weekday[],
    [start, end]: Times,
    serves: { pillarIds?: string[]; boardIds?: string[] },
  ) =>
    store.addTimeBlock({
      name,
      hue,
      date: monday,
      start,
      end,
      windows: days.map((day) => ({ id: `w${day}`, day, start, end })),
      ...serves,
    });
  addZone('Deep work', 220, [2, 4], ['14:00', '16:30'], { pillarIds: [zones.work] });
  addZone('Study', 275, [1, 3], ['19:30', '21:00'], { boardIds: [zones.study] });
}
