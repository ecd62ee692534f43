import { beforeEach, expect, test } from 'vitest';
import { setClock, setDeviceZone } from '#kit/clock.ts';
import { makeEvent, makeNote, makeTask } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import { eventById } from '#plan/calendar/calendar-events.ts';
import { type MovedSeries, movedEvent } from '#plan/calendar/moved-series.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';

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
    movedEvent('choir', 'choir', ['2026-03-05', '2026-03-06']),
    'choir_20260306T010000Z',
  ],
  [
    'a later time of its series, although its ids at Google don’t begin with that of the series',
    'choir_20260304T230000Z',
    [{ date: '2026-03-06', ...series('choir_20260306T010000Z'), seriesId: 'choir_R20260301T230000' }],
    movedEvent('choir_R20260301T230000', 'choir_R20260301T230000', ['2026-03-05', '2026-03-06']),
    'choir_20260306T010000Z',
  ],
  [
    'the series that took the place of the rest',
    'choir_20260311',
    [{ date: '2026-03-11', ...series('band_20260311') }],
    { from: 'choir', to: 'band', dayAfter: (day) => (day < '2026-03-10' ? undefined : day) },
    'band_20260311',
  ],
  [
    'the same day of a trip that begins later',
    'trip::2026-03-03',
    [
      { id: 'trip::2026-03-04', date: '2026-03-04', sourceId: 'work' },
      { id: 'trip::2026-03-05', date: '2026-03-05', sourceId: 'work' },
    ],
    movedEvent('trip', 'trip', ['2026-03-03', '2026-03-05']),
    'trip::2026-03-05',
  ],
  [
    'the same day of a trip that is in another calendar now',
    'trip::2026-03-05',
    [
      { id: 'tour::2026-03-04', date: '2026-03-04' },
      { id: 'tour::2026-03-05', date: '2026-03-05' },
    ],
    { from: 'trip', to: 'tour' },
    'tour::2026-03-05',
  ],
  [
    'an event that lasts all day now',
    'fair',
    [{ id: 'fair::2026-03-04', date: '2026-03-04', sourceId: 'work' }],
    { from: 'fair', to: 'fair' },
    'fair::2026-03-04',
  ],
  [
    'the first of the series that it has become',
    'fair',
    [
      { date: '2026-03-11', ...series('fair_20260311T090000Z') },
      { date: '2026-03-04', ...series('fair_20260304T090000Z') },
    ],
    { from: 'fair', to: 'fair' },
    'fair_20260304T090000Z',
  ],
  [
    // The plan holds only some weeks of other calendars, so the next event that it knows here is a different one.
    'no other event while its own is not known',
    'choir_20260401T230000Z',
    [{ date: '2026-03-27', ...series('choir_20260326T230000Z') }],
    movedEvent('choir', 'choir', ['2026-03-05', '2026-03-06']),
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
