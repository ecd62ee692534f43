/*
 * Checks events that go on past midnight, from the stored record to what each day shows. Such an
 * event is stored once, on its first day, with end at 23:59 and the real end in lateEnd, counted
 * in hours since that day began. The tests take it through day lists, import from Google and back,
 * time zone changes and dragging, where the hours have to survive each step.
 */
import { beforeEach, expect, test } from 'vitest';
import { setClock, setDeviceZone } from '#kit/clock.ts';
import { makeEvent, makePlan } from '#kit/plans.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import { busyHours } from '#plan/planning/day-capacity.ts';
import { eventById, eventsOnDate } from './calendar-events.ts';
import { eventAfterZoneChange } from './change-time-zone.ts';
import { changedEvent, hoursText } from './event-hours.ts';
import { importGoogleEvent } from './google-import.ts';
import { timeAfterChange, timeOfEvent, timesAsTold } from './moved-event-times.ts';

const [monday, tuesday, wednesday] = ['2026-03-02', '2026-03-03', '2026-03-04'] as const;
const sources = [{ id: 'home', name: 'Home', hue: 0, enabled: true }];
const calendar = { connectedAs: null, sources, lastSyncedAt: null, lastError: null };
/**
 * The end lies before the start, so it counts as the next day: 6:45 plus 24 hours is stored as a
 * lateEnd of 30:45.
 */
const shift = changedEvent(makeEvent('Night shift', monday, { type: 'appointment' }), {
  start: '21:15',
  end: '06:45',
});
const planWith = (...events: CalendarEvent[]) => makePlan({ calendar, events });
const shownOn = (event: CalendarEvent, ...days: string[]) =>
  days.map((day) => eventsOnDate(planWith(event), day).map(hoursText).join());

beforeEach(() => setClock(`${monday}T09:00:00Z`));

test('a night is a single record that also takes the next morning', () => {
  expect(shift).toMatchObject({ date: monday, start: '21:15', end: '23:59', lateEnd: '30:45' });
  expect(shownOn(shift, monday, tuesday, wednesday)).toEqual(['9:15 PM–6:45 AM', 'until 6:45 AM', '']);
  const plan = planWith(shift);
  expect(busyHours(plan, tuesday)).toBe(6.75);
  const [rest] = eventsOnDate(plan, tuesday);
  // The rest has an id of its own, made of the record's id and the day, and that id still has to
  // lead to the record.
  expect(eventById(plan, rest?.id)).toBe(plan.events[0]);
});

test('an older build, which only knows the hours before midnight, can still change them', () => {
  // It leaves fields alone that it doesn't know.
  expect(shownOn({ ...shift, date: tuesday, start: '20:15' }, tuesday, wednesday)).toEqual([
    '8:15 PM–6:45 AM',
    'until 6:45 AM',
  ]);
  // The old lateEnd of 30:45 is still there, but it counts only while end is 23:59.
  const shortened = { ...shift, end: '22:30' };
  expect(shownOn(shortened, monday, tuesday)).toEqual(['9:15 PM–10:30 PM', '']);
  // Setting end to 23:59 would bring the old lateEnd back into force, so a change of end has to
  // delete it first.
  expect(changedEvent(shortened, { end: '23:59' })).not.toHaveProperty('lateEnd');
});

// Midnight is stored as 24:00, which leaves nothing for the next day. The trip ends at 68:00:
// Tuesday still has 44 hours to go and shows as a whole day, and Wednesday has 20 left.
test.each([
  ['a night', '2026-03-02T21:15', '2026-03-03T06:45', ['9:15 PM–6:45 AM', 'until 6:45 AM', '']],
  ['an evening until midnight', '2026-03-02T21:00', '2026-03-03T00:00', ['9 PM–12 AM', '', '']],
  ['a trip', '2026-03-02T14:00', '2026-03-04T20:00', ['from 2 PM', 'all day', 'until 8 PM']],
])('%s comes from Google and goes back there as it was', (_, start, end, shown) => {
  const times = { start: { dateTime: `${start}:00` }, end: { dateTime: `${end}:00` } };
  const [event = shift] = importGoogleEvent({ id: 'e', ...times }, 'home', '');
  expect(shownOn(event, monday, tuesday, wednesday)).toEqual(shown);
  expect(timesAsTold(timeOfEvent(event))).toMatchObject(times);
});

test('a night keeps its real hours in another time zone, and when the clocks change', () => {
  const there = eventAfterZoneChange(shift, 'Europe/Berlin', 'America/New_York');
  expect(shownOn(there, monday, tuesday)).toEqual(['3:15 PM–12:45 AM', 'until 12:45 AM']);
  expect(eventAfterZoneChange(there, 'America/New_York', 'Europe/Berlin')).toEqual(shift);
  setDeviceZone('Europe/Berlin');
  // At three, it is two again.
  const times = { start: { dateTime: '2026-10-25T00:45:00Z' }, end: { dateTime: '2026-10-25T01:15:00Z' } };
  // The clock reads 02:45 at the start and 02:15 at the end. The end is raised to the start, as an
  // earlier one would be taken for the next day.
  expect(importGoogleEvent({ id: 'e', ...times }, 'home', '')).toMatchObject([
    { start: '02:45', end: '02:45' },
  ]);
});

// Start and length are in hours on the day where the dragged part is shown, while the result
// counts from the first day. Resizing the morning to 8 hours therefore ends the night at 24 + 8,
// or 32:00.
test.each([
  ['the evening an hour up', monday, 'move', 20.25, 9.5, undefined, [monday, '20:15', '29:45']],
  ['the morning an hour down', tuesday, 'move', 1, 6.75, undefined, [monday, '22:15', '31:45']],
  ['the morning to the next day', tuesday, 'move', 0, 6.75, wednesday, [tuesday, '21:15', '30:45']],
  ['the evening past midnight', monday, 'move', 23.5, 9.5, undefined, [monday, '23:30', '33:00']],
  ['the end of the evening', monday, 'resize', 21.25, 1.25, undefined, [monday, '21:15', '22:30']],
  ['the end of the morning', tuesday, 'resize', 0, 8, undefined, [monday, '21:15', '32:00']],
] as const)('dragging %s changes the whole night', (_, on, mode, start, length, day, [date, ...hours]) => {
  const [shown = shift] = eventsOnDate(planWith(shift), on);
  const change = { mode, start: start * 60, length: length * 60, day };
  expect(timeAfterChange(shift, shown, change)).toEqual({ date, start: hours[0], end: hours[1] });
});
