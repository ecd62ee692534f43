import { beforeEach, expect, test } from 'vitest';
import { setClock, setDeviceZone } from '#kit/clock.ts';
import { makeEvent, makeNote, makeTask } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import { eventById } from '#plan/calendar/calendar-events.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import type { MovedSeries } from './changed-event-ids.ts';

beforeEach(() => {
  setClock('2026-03-02T08:00:00Z');
  setDeviceZone('Asia/Tokyo');
});

const series = (id: string) => ({ id, seriesId: id.split('_')[0] ?? null, sourceId: 'work' });

test.each<[string, string, Partial<CalendarEvent>[], MovedSeries, string]>([
  [
    'a later time of its series, which has another name at Google then',
    'choir_20260304T230000Z',
    [{ date: '2026-03-06', ...series('choir_20260306T010000Z') }],
    { from: 'choir', to: 'choir', days: 1 },
    'choir_20260306T010000Z',
  ],
  [
    'the series that took the place of the rest',
    'choir_20260311',
    [{ date: '2026-03-11', ...series('band_20260311') }],
    { from: 'choir', to: 'band', since: '2026-03-10', days: 0 },
    'band_20260311',
  ],
  [
    'the same day of a trip that begins later',
    'trip::2026-03-03',
    [
      { id: 'trip::2026-03-04', date: '2026-03-04', sourceId: 'work' },
      { id: 'trip::2026-03-05', date: '2026-03-05', sourceId: 'work' },
    ],
    { from: 'trip', to: 'trip', days: 2 },
    'trip::2026-03-05',
  ],
  [
    'the same day of a trip that is in another calendar now',
    'trip::2026-03-05',
    [
      { id: 'tour::2026-03-04', date: '2026-03-04' },
      { id: 'tour::2026-03-05', date: '2026-03-05' },
    ],
    { from: 'trip', to: 'tour', days: 0 },
    'tour::2026-03-05',
  ],
  [
    'an event that lasts all day now',
    'fair',
    [{ id: 'fair::2026-03-04', date: '2026-03-04', sourceId: 'work' }],
    { from: 'fair', to: 'fair', days: 0 },
    'fair::2026-03-04',
  ],
  [
    'the first of the series that it has become',
    'fair',
    [
      { date: '2026-03-11', ...series('fair_20260311T090000Z') },
      { date: '2026-03-04', ...series('fair_20260304T090000Z') },
    ],
    { from: 'fair', to: 'fair', days: 0 },
    'fair_20260304T090000Z',
  ],
  [
    // The plan holds only some weeks of other calendars, so the next event that it knows here is a different one.
    'no other event while its own is not known',
    'choir_20260401T230000Z',
    [{ date: '2026-03-27', ...series('choir_20260326T230000Z') }],
    { from: 'choir', to: 'choir', days: 1 },
    'choir_20260401T230000Z',
  ],
])('a task, and a link in a note, go on with %s', (_, eventId, events, moved, next) => {
  const store = makeStore({
    tasks: [makeTask('Pack', { eventId })],
    notes: [
      makeNote('Plan', { html: `<p><a data-k="event" data-id="${eventId}">Event</a></p>`, updatedAt: '' }),
    ],
    events: events.map((event) => ({ ...makeEvent('Event', event.date ?? ''), ...event })),
  });
  store.succeedSeries(moved);
  const [task] = store.data.tasks;
  expect(eventById(store.data, task?.eventId)?.id ?? task?.eventId).toBe(next);
  const [note] = store.data.notes;
  expect(note).toMatchObject({ updatedAt: '', html: expect.stringContaining(`data-id="${task?.eventId}"`) });
  expect(note?.history).toBeUndefined();
});

test('an event that was moved individually stays there when its series moves', () => {
  const store = makeStore();
  const daily = { title: 'Walk', start: '08:00', end: '09:00', recurrence: ['RRULE:FREQ=DAILY;COUNT=5'] };
  const { id } = store.addLocalSeries({ ...daily, date: '2026-03-03' });
  store.updateLocalCopy(`${id}_20260305`, { start: '17:00', end: '18:00' });
  const changed = store.changedCopies(id);
  store.updateLocalSeries(id, { date: '2026-03-04' });
  store.succeedSeries({ from: id, to: id, days: 1 }, changed);
  // The event that was planned for March 5 is now the one of March 6.
  expect(store.data.events.map(({ date, start }) => `${date} ${start}`).sort()).toEqual([
    '2026-03-04 08:00',
    '2026-03-05 08:00',
    '2026-03-05 17:00',
    '2026-03-07 08:00',
    '2026-03-08 08:00',
  ]);
});
