import { expect, test } from 'vitest';
import { setDeviceZone } from '#kit/clock.ts';
import type { GoogleEvent } from './google-event.ts';
import { importGoogleEvent } from './google-import.ts';

const read = (event: GoogleEvent) => importGoogleEvent({ id: 'e', ...event }, 'work', '2026-03-01T00:00:00Z');
const at = (dateTime: string) => ({ dateTime });

test.each<[string, GoogleEvent, object[]]>([
  [
    'whole days one by one, without the day after',
    { start: { date: '2026-03-02' }, end: { date: '2026-03-04' } },
    [
      { id: 'e::2026-03-02', date: '2026-03-02', allDay: true, start: null },
      { id: 'e::2026-03-03', date: '2026-03-03' },
    ],
  ],
  [
    'a time elsewhere as the one here',
    { start: at('2026-03-02T23:30:00-05:00'), end: at('2026-03-03T00:15:00-05:00') },
    [{ id: 'e', date: '2026-03-03', start: '13:30', end: '14:15', allDay: false }],
  ],
  [
    'what goes on past midnight with its real end',
    { start: at('2026-03-02T22:00:00+09:00'), end: at('2026-03-03T01:00:00+09:00') },
    [{ date: '2026-03-02', start: '22:00', end: '23:59', lateEnd: '25:00' }],
  ],
  ['nothing that was cancelled', { status: 'cancelled', start: { date: '2026-03-02' } }, []],
  ['nothing without an end', { start: at('2026-03-02T22:00:00Z') }, []],
])('a device in Tokyo takes %s', (_, event, records) => {
  setDeviceZone('Asia/Tokyo');
  const taken = read(event);
  expect(taken).toHaveLength(records.length);
  expect(taken).toMatchObject(records);
});

test('an event brings its people, links and place along, but no rooms', () => {
  const guests = Array.from({ length: 25 }, (_, index) => ({
    email: `${index}@example.org`,
    resource: index < 2,
  }));
  const [event] = read({
    summary: ' Review ',
    start: { date: '2026-03-02' },
    recurringEventId: 'series',
    transparency: 'transparent',
    attendees: [...guests, { email: 'me@example.org', self: true, responseStatus: 'tentative' }],
    organizer: { email: 'ada@example.org' },
    extendedProperties: { private: { vindlePillar: 'none', orvaneBoard: '', orvaneTags: 'a' } },
  });
  expect(event).toMatchObject({
    title: 'Review',
    sourceId: 'work',
    seriesId: 'series',
    free: true,
    myResponse: 'tentative',
    organizer: { email: 'ada@example.org' },
    pillarId: null,
    tags: ['a'],
  });
  expect(event?.attendees).toHaveLength(20);
  expect(event?.attendees?.[0]?.email).toBe('2@example.org');
  expect(event).not.toHaveProperty('boardId');
});

test('of very long texts from elsewhere, only the beginning is kept', () => {
  const long = `${'a'.repeat(998)}🥖${'b '.repeat(300_000)}`;
  const [event] = read({ start: { date: '2026-03-02' }, summary: long, location: long, description: long });
  expect(event).toMatchObject({ title: `${'a'.repeat(998)}…`, location: `${'a'.repeat(998)}…` });
  expect(event?.description).toHaveLength(10_000);
  const [short] = read({ start: { date: '2026-03-02' }, summary: 'b'.repeat(1_000) });
  expect(short?.title).toBe('b'.repeat(1_000));
});
