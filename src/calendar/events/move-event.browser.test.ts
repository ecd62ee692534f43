import { beforeEach, expect, test } from 'vitest';
import type { DayKey } from '#foundation/basic-types.ts';
import { recordById } from '#foundation/records.ts';
import { setClock } from '#kit/clock.ts';
import { standInForGoogle, workCalendar } from '#kit/google-calendar.ts';
import { makeEvent, makeTask } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import { localCalendarId } from '#plan/calendar/calendar-sources.ts';
import type { GoogleEvent } from '#plan/calendar/google-event.ts';
import { importGoogleEvent } from '#plan/calendar/google-import.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import { moveEvent } from './move-event.ts';
import { moveCalendarItemToDay } from './move-to-day.ts';

beforeEach(() => setClock('2026-03-02T08:00:00Z'));

const calendar = { connectedAs: 'work', sources: [workCalendar], lastSyncedAt: null, lastError: null };

const wall = (text: string) => new Date(`${text}:00`).toISOString();

test.each<[string, GoogleEvent, DayKey, DayKey, (event: GoogleEvent) => unknown, unknown]>([
  [
    'an all-day event of a week moves with any of its days',
    { start: { date: '2026-03-09' }, end: { date: '2026-03-14' } },
    '2026-03-11',
    '2026-03-12',
    ({ start, end }) => [start?.date, end?.date],
    ['2026-03-10', '2026-03-15'],
  ],
  [
    'a party still ends after midnight',
    { start: { dateTime: wall('2026-03-09T22:00') }, end: { dateTime: wall('2026-03-10T01:00') } },
    '2026-03-09',
    '2026-03-13',
    ({ start, end }) => [start?.dateTime, end?.dateTime],
    ['2026-03-13T22:00:00', '2026-03-14T01:00:00'],
  ],
])('%s', async (_, event, from, to, timesOf, times) => {
  const google = standInForGoogle({ id: 'event', ...event });
  const events = importGoogleEvent({ id: 'event', ...event }, workCalendar.id, '');
  const shown = events.find(({ date }) => date === from);
  const store = makeStore({
    events,
    calendar,
  });
  const moving = moveCalendarItemToDay(store, { kind: 'event', id: shown?.id ?? '' }, to);
  expect(recordById(store.data.events, shown?.id)?.date).toBe(to);
  expect(google.told).toEqual([]);
  await moving;
  expect(timesOf(google.events.get('event') ?? {})).toEqual(times);
  expect(google.told).toMatchObject([{ notify: undefined }]);
});

test('an event that is dropped where it was changes nothing', async () => {
  const hours = { sourceId: localCalendarId, start: '09:00', end: '10:00' };
  const store = makeStore({ events: [makeEvent('Tea', '2026-03-09', hours)] });
  const before = store.lastUndo;
  const [tea] = store.data.events as [CalendarEvent];
  await moveEvent(store, tea, { date: '2026-03-09', start: '09:00', end: '10:00' });
  expect(store.lastUndo).toBe(before);
});

test('an event returns to its old time if Google refuses the move, and the history doesn’t mention it', async () => {
  const events = importGoogleEvent(
    {
      id: 'event',
      start: { dateTime: wall('2026-03-09T22:00') },
      end: { dateTime: wall('2026-03-09T23:00') },
    },
    workCalendar.id,
    '',
  );
  const task = makeTask('Pack', { eventId: 'event', scheduledFor: '2026-03-09', scheduledStart: '22:00' });
  const store = makeStore({ events, tasks: [task], calendar });
  standInForGoogle().refuse('No access.');
  await moveEvent(store, store.data.events[0] ?? makeEvent('', ''), {
    date: '2026-03-13',
    start: '08:00',
    end: '09:00',
  });
  expect(store.data.events).toMatchObject([{ date: '2026-03-09', start: '22:00', end: '23:00' }]);
  expect(store.data.tasks).toMatchObject([{ scheduledFor: '2026-03-09', scheduledStart: '22:00' }]);
  expect(store.data.activity?.filter(({ what }) => what === 'event') ?? []).toEqual([]);
});
