import { beforeEach, expect, test } from 'vitest';
import type { DayKey } from '#foundation/basic-types.ts';
import { setClock } from '#kit/clock.ts';
import { standInForGoogle, workCalendar } from '#kit/google-calendar.ts';
import { makeStore } from '#kit/stores.ts';
import type { GoogleEvent } from '#plan/calendar/google-event.ts';
import { importGoogleEvent } from '#plan/calendar/google-import.ts';
import { moveCalendarItemToDay } from './move-to-day.ts';

beforeEach(() => setClock('2026-03-02T08:00:00Z'));

const wall = (text: string) => new Date(`${text}:00`).toISOString();

test.each<[string, GoogleEvent, DayKey, DayKey, (event: GoogleEvent) => unknown, unknown]>([
  [
    'A week away goes along with its Wednesday',
    { start: { date: '2026-03-09' }, end: { date: '2026-03-14' } },
    '2026-03-11',
    '2026-03-12',
    ({ start, end }) => [start?.date, end?.date],
    ['2026-03-10', '2026-03-15'],
  ],
  [
    'A party still ends after midnight',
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
    calendar: { connectedAs: 'work', sources: [workCalendar], lastSyncedAt: null, lastError: null },
  });
  await moveCalendarItemToDay(store, { kind: 'event', id: shown?.id ?? '' }, to);
  expect(timesOf(google.events.get('event') ?? {})).toEqual(times);
  expect(google.told).toMatchObject([{ notify: undefined }]);
});
