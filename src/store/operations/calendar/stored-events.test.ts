import { beforeEach, expect, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { makeEvent, makeTask } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';

beforeEach(() => setClock('2026-03-04T10:00:00.000Z'));

const calendarWith = (enabled: Record<string, boolean>) => ({
  connectedAs: 'me',
  sources: Object.entries(enabled).map(([id, on]) => ({ id, name: id, hue: 0, enabled: on })),
  lastSyncedAt: null,
  lastError: null,
});

test('a fetch replaces the days and calendars that it read, and nothing else', () => {
  const store = makeStore({
    calendar: calendarWith({ home: true, work: true, off: false }),
    events: [
      makeEvent('February', '2026-02-27'),
      makeEvent('Cancelled', '2026-03-02'),
      makeEvent('Put off', '2026-03-07'),
      makeEvent('Work', '2026-03-03', { sourceId: 'work' }),
      makeEvent('Off', '2026-03-03', { sourceId: 'off' }),
      makeEvent('Left over', '2026-05-03', { sourceId: 'gone' }),
      makeEvent('Own', '2026-03-03', { sourceId: 'orvane-local' }),
    ],
    tasks: [
      makeTask('Prepare', { eventId: 'ev-put-off', scheduledFor: '2026-03-07', scheduledStart: '09:00' }),
    ],
  });
  const fetched = () => [makeEvent('Put off', '2026-03-05'), makeEvent('New', '2026-03-06')];
  store.replaceEventWindow('2026-03-01', '2026-03-07', fetched(), ['home']);
  // The own events stay although the plan has no record of their calendar.
  expect(store.data.events.map(({ title }) => title)).toEqual(['February', 'Work', 'Own', 'Put off', 'New']);
  expect(store.data.tasks[0]?.scheduledFor).toBe('2026-03-05');

  const { revision } = store;
  store.replaceEventWindow('2026-03-01', '2026-03-07', fetched().reverse(), ['home']);
  expect(store.revision).toBe(revision);
});

test('what belongs to an event stays with it when it is made to repeat in its calendar, and when it no longer does', () => {
  const yoga = (id: string, date: string, seriesId: string | null = null) => ({
    ...makeEvent('Yoga', date),
    id,
    seriesId,
  });
  const store = makeStore({
    calendar: calendarWith({ home: true }),
    events: [yoga('yoga', '2026-03-04'), yoga('fair::2026-03-05', '2026-03-05')],
    tasks: [makeTask('Mat', { eventId: 'yoga' }), makeTask('Tent', { eventId: 'fair::2026-03-05' })],
    settings: { pinnedEvents: ['yoga'], eventTypes: { yoga: 'window' } },
  });
  store.addComment('event', 'yoga', 'Room 3');
  const fetch = (...events: CalendarEvent[]) =>
    store.replaceEventWindow('2026-03-01', '2026-03-31', events, ['home']);
  const belongings = () => [
    store.data.tasks.map(({ eventId }) => eventId),
    store.data.settings.pinnedEvents,
    store.threadOf('event', store.data.tasks[0]?.eventId ?? '')?.comments?.map(({ text }) => text),
    store.data.settings.eventTypes,
  ];
  const first = 'yoga_20260304T090000Z';
  const firstFair = 'fair_20260305::2026-03-05';
  fetch(
    yoga('yoga_20260311T090000Z', '2026-03-11', 'yoga'),
    yoga(first, '2026-03-04', 'yoga'),
    yoga(firstFair, '2026-03-05', 'fair'),
  );
  expect(belongings()).toEqual([[first, firstFair], [first], ['Room 3'], { yoga: 'window' }]);
  fetch(yoga('yoga', '2026-03-04'), yoga('fair::2026-03-05', '2026-03-05'));
  expect(belongings()).toEqual([['yoga', 'fair::2026-03-05'], ['yoga'], ['Room 3'], { yoga: 'window' }]);
});

test('an event whose deletion can still be taken back is not fetched again', () => {
  const call = makeEvent('Call', '2026-03-04');
  const store = makeStore({ calendar: calendarWith({ home: true }), events: [call] });
  const isCall = ({ id }: { id: string }) => id === call.id;
  const taken = store.takeEvents(isCall);
  store.pendingEventDrops.push(isCall);
  store.replaceEventWindow('2026-03-01', '2026-03-07', [{ ...call }], ['home']);
  expect(store.data.events).toEqual([]);
  store.restoreEvents(taken);
  store.restoreEvents(taken);
  expect(store.data.events).toEqual([call]);
});

test('events of the own calendar leave tombs when they are taken out, and the tombs go when the events come back', () => {
  const own = makeEvent('Own', '2026-03-04', { sourceId: 'orvane-local' });
  const store = makeStore({ events: [own, makeEvent('Call', '2026-03-04')] });
  const taken = store.takeEvents(() => true);
  expect(Object.keys(store.data.tombs ?? {})).toEqual([own.id]);
  store.restoreEvents(taken);
  expect(store.data.tombs).toEqual({});
  expect(store.data.events.map(({ syncedAt }) => syncedAt)).toEqual(['2026-03-04T10:00:00.000Z', undefined]);
});

test('an event that is moved takes its tasks along and is noted in the log', () => {
  const tied = { eventId: 'ev-call', scheduledFor: '2026-03-04', scheduledStart: '09:00' };
  const store = makeStore({
    events: [makeEvent('Call', '2026-03-04')],
    tasks: [makeTask('Notes', tied), makeTask('Early', { ...tied, eventOwnTime: true })],
  });
  store.patchEvent('ev-call', { date: '2026-03-06', start: '11:00', end: '12:00' });
  expect(store.data.tasks.map((task) => task.scheduledFor)).toEqual(['2026-03-06', '2026-03-04']);
  store.patchEvent('ev-call', { start: '12:00' });
  const logged = store.data.activity?.filter(({ what }) => what === 'event');
  expect(logged).toMatchObject([{ kind: 'moved', from: '2026-03-04', to: '2026-03-06' }]);
});
