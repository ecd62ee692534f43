import { afterEach, expect, test } from 'vitest';
import { makeEvent, makePlan } from '#kit/plans.ts';
import type { CalendarEvent, CalendarSource } from '#plan/document/calendar-types.ts';
import type { PlanSettings } from '#plan/document/settings-types.ts';
import { setCurrentSpace } from '#plan/lists/current-space.ts';
import {
  eventsForView,
  eventsOnDate,
  eventTypeOf,
  eventTypeWhy,
  isBusyTimed,
  isEventVisible,
} from './calendar-events.ts';
import { calendarSources, googleSourceDefaults, localCalendarId } from './calendar-sources.ts';

const day = '2024-05-06';
const source = (id: string, fields: Partial<CalendarSource> = {}): CalendarSource => ({
  id,
  name: id,
  hue: 0,
  enabled: true,
  consumesCapacity: true,
  ...fields,
});
const spaces = ['sp-1', 'sp-2'].map((id, order) => ({ id, name: id, hue: 0, order, createdAt: '' }));

function planWith(events: CalendarEvent[], sources: CalendarSource[], settings: Partial<PlanSettings> = {}) {
  const calendar = { connectedAs: null, sources, lastSyncedAt: null, lastError: null };
  return makePlan({ events, calendar, settings, spaces });
}

afterEach(() => setCurrentSpace(makePlan(), 'all'));

test('a plan always has its own calendar, once', () => {
  expect(calendarSources(makePlan())).toMatchObject([{ id: localCalendarId, enabled: true, writable: true }]);
  const stored = planWith([], [source(localCalendarId, { hue: 9 })]);
  expect(calendarSources(stored).map((own) => own.hue)).toEqual([9]);
});

test('a new Google calendar that only labels days starts switched off', () => {
  expect(googleSourceDefaults('c', 'US Holidays', 2, 'reader')).toMatchObject({
    hue: 294,
    enabled: false,
    consumesCapacity: false,
    defaultType: 'marker',
    writable: false,
  });
  expect(googleSourceDefaults('c', 'Work', 0, 'owner')).toMatchObject({
    enabled: true,
    defaultType: 'appointment',
    writable: true,
  });
});

test('a day lists the events of calendars that are on, all-day ones first', () => {
  const events = [
    makeEvent('late', day, { start: '15:00', end: '16:00' }),
    makeEvent('early', day),
    makeEvent('off', day, { sourceId: 'off' }),
    makeEvent('unknown', day, { sourceId: 'gone' }),
    makeEvent('trip', day, { allDay: true, start: null, end: null }),
    makeEvent('mine', day, { sourceId: localCalendarId, start: '10:00' }),
  ];
  const plan = planWith(events, [source('home'), source('off', { enabled: false })]);
  expect(eventsOnDate(plan, day).map((event) => event.title)).toEqual(['trip', 'early', 'mine', 'late']);
});

test('hiding a series hides each of its events until hidden ones are asked for', () => {
  const event = makeEvent('standup', day, { seriesId: 's1' });
  const hiddenEvents = ['series:s1'];
  expect(isEventVisible(planWith([event], [source('home')], { hiddenEvents }), event)).toBe(false);
  const shown = planWith([event], [source('home')], { hiddenEvents, showHiddenEvents: true });
  expect(isEventVisible(shown, event)).toBe(true);
});

test('an event of the own calendar can be filed in a space itself, and other events follow their calendar', () => {
  const plan = planWith(
    [
      makeEvent('filed', day, { sourceId: localCalendarId, spaceId: 'sp-1' }),
      makeEvent('own', day, { sourceId: localCalendarId }),
      makeEvent('home', day, { spaceId: 'sp-2' }),
    ],
    [
      source(localCalendarId, { spaceId: 'sp-2' }),
      source('home', { spaceId: 'sp-1', showIn: { today: false } }),
    ],
  );
  const titles = (view: string) => eventsForView(plan, day, view).map((event) => event.title);
  setCurrentSpace(plan, 'sp-1');
  expect(titles('week')).toEqual(['filed', 'home']);
  expect(titles('today')).toEqual(['filed']);
  setCurrentSpace(plan, 'sp-2');
  expect(titles('week')).toEqual(['own']);
});

test('the type of an event is what the person chose, else what it looks like, else that of its calendar', () => {
  const event = makeEvent('x', day);
  const cases: [Partial<CalendarEvent>, string, string][] = [
    [{ type: 'window', location: 'Hall' }, 'yours', 'window'],
    [{ eventType: 'workingLocation' }, 'guess', 'marker'],
    [{ allDay: true, meetLink: 'https://meet.example' }, 'guess', 'marker'],
    [{ eventType: 'focusTime', location: 'Hall' }, 'guess', 'window'],
    [{ seriesId: 's', attendees: [{ name: 'Ada', email: null }] }, 'guess', 'appointment'],
    [
      { seriesId: 's', location: ' ', attendees: [{ name: 'Me', email: null, self: true }] },
      'guess',
      'window',
    ],
    [{}, 'calendar', 'marker'],
    [{ sourceId: 'gone' }, 'calendar', 'appointment'],
  ];
  const plan = planWith([], [source('home', { defaultType: 'marker' })]);
  for (const [fields, why, type] of cases) {
    expect(eventTypeWhy(plan, { ...event, ...fields }), JSON.stringify(fields)).toMatchObject({ why, type });
  }

  plan.settings.eventTypes = { series: 'window', trip: 'appointment' };
  expect(eventTypeOf(plan, { ...event, seriesId: 'series' })).toBe('window');
  expect(eventTypeOf(plan, { ...event, id: `trip::${day}`, allDay: true })).toBe('appointment');
});

test('only a timed event that takes time keeps a day busy', () => {
  const event = makeEvent('x', day);
  const plan = planWith([], [source('home'), source('off', { enabled: false })]);
  expect(isBusyTimed(plan, event)).toBe(true);
  for (const fields of [
    { type: 'marker' as const },
    { free: true },
    { allDay: true, type: 'appointment' as const },
    { end: null },
    { sourceId: 'off' },
    { myResponse: 'declined' },
  ]) {
    expect(isBusyTimed(plan, { ...event, ...fields }), JSON.stringify(fields)).toBe(false);
  }
});
