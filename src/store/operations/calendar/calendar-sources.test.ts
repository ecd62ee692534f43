import { beforeEach, expect, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { makeEvent } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import type { CalendarSource, CalendarState } from '#plan/document/calendar-types.ts';

beforeEach(() => setClock('2026-03-04T10:00:00.000Z'));

const google = (id: string, fields: Partial<CalendarSource> = {}): CalendarSource => ({
  id,
  name: id,
  hue: 200,
  enabled: true,
  ...fields,
});
const withSources = (...sources: CalendarSource[]): CalendarState => ({
  connectedAs: 'me@home',
  sources,
  lastSyncedAt: null,
  lastError: null,
});

test('what the person chose for a Google calendar survives the next fetch of the list', () => {
  const store = makeStore({
    calendar: withSources(google('old'), google('work', { nickname: 'Job', hue: 7 })),
  });
  const feed = store.addIcsSource(' ', ' https://feed ');
  store.updateSource('orvane-local', { hue: 3 });
  const incoming = [
    google('new'),
    google('work', { name: 'Work 2', writable: true, enabled: false, defaultReminders: [5] }),
    google('orvane-local'),
  ];
  store.setCalendarSources(incoming);
  expect(store.data.calendar.sources.map(({ id }) => id)).toEqual(['new', 'work', feed.id, 'orvane-local']);
  expect(store.data.calendar.sources[1]).toEqual({
    ...google('work', { name: 'Work 2', writable: true, nickname: 'Job', hue: 7 }),
    defaultReminders: [5],
  });
  const { revision } = store;
  store.setCalendarSources(incoming);
  expect(store.revision).toBe(revision);
});

test('a calendar that is turned off loses its events, and the application’s own calendar cannot be turned off', () => {
  const events = [
    makeEvent('Call', '2026-03-04'),
    makeEvent('Own', '2026-03-04', { sourceId: 'orvane-local' }),
  ];
  const store = makeStore({ calendar: withSources(google('home')), events });
  store.setSourceSync('home', false);
  store.setSourceSync('orvane-local', false);
  expect(store.data.events.map(({ title }) => title)).toEqual(['Own']);
  expect(store.data.calendar.sources.map(({ enabled }) => enabled)).toEqual([false, true]);
});

test('a subscribed calendar that was removed comes back to its place with its events', () => {
  const store = makeStore();
  const feeds = ['One', 'Two', 'Three'].map((name) => store.addIcsSource(name, 'https://feed'));
  expect(feeds.map(({ hue }) => hue)).toEqual([30, 77, 124]);
  const [, two] = feeds;
  store.data.events.push(makeEvent('Match', '2026-03-04', { sourceId: two?.id ?? '' }));

  const removed = store.removeIcsSource(two?.id ?? '');
  expect(store.data.events).toEqual([]);
  expect(store.removeIcsSource(two?.id ?? '')).toBeNull();
  if (removed) store.restoreIcsSource(removed);
  if (removed) store.restoreIcsSource(removed);
  expect(store.data.calendar.sources.map(({ name }) => name)).toEqual(['One', 'Two', 'Three']);
  expect(store.data.events).toHaveLength(1);
});

test('screens hear of a fetch only when its outcome is new, and a failed fetch is not noted as the last good one', () => {
  const store = makeStore();
  store.markSynced('me@home');
  expect(store.revision).toBe(1);
  setClock('2026-03-04T10:05:00.000Z');
  store.markSynced('me@home');
  expect(store.revision).toBe(1);
  store.markSynced('me@home', 'No answer');
  expect(store.revision).toBe(2);
  expect(store.data.calendar).toMatchObject({
    lastSyncedAt: '2026-03-04T10:05:00.000Z',
    lastError: 'No answer',
  });
});

test('disconnecting Google keeps the events of other calendars, and what was chosen for the Google calendars', () => {
  const home = google('home', { nickname: 'Us', pillarId: 'p-family', enabled: false });
  const store = makeStore({ calendar: withSources(home) });
  const feed = store.addIcsSource('Feed', 'https://feed');
  const sourceIds = ['home', feed.id, 'orvane-local'];
  store.data.events.push(...sourceIds.map((sourceId) => makeEvent(sourceId, '2026-03-04', { sourceId })));
  store.disconnectCalendar();
  expect(store.data.events.map(({ sourceId }) => sourceId)).toEqual([feed.id, 'orvane-local']);
  expect(store.data.calendar).toMatchObject({ connectedAs: null, sources: [{ id: feed.id }] });

  // Meanwhile, another account was connected.
  store.setCalendarSources([google('office')]);
  store.disconnectCalendar();
  store.setCalendarSources([google('home')]);
  expect(store.data.calendar.sources[0]).toEqual(home);
});
