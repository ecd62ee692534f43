import { expect, test } from 'vitest';
import { type EventFields, googleEventBody } from './google-event-body.ts';

test.each<[string, EventFields, object]>([
  ['only what is there', { title: 'Lunch' }, { summary: 'Lunch' }],
  [
    'a whole day up to the next one',
    { date: '2025-12-31', start: '10:00', end: null },
    { start: { date: '2025-12-31' }, end: { date: '2026-01-01' } },
  ],
  [
    'all days up to the one after the last',
    { date: '2026-10-20', lastDay: '2026-10-22', start: null },
    { start: { date: '2026-10-20' }, end: { date: '2026-10-23' } },
  ],
  [
    'times with their zone',
    { date: '2026-03-05', start: '10:00', end: '10:45', timeZone: 'Asia/Tokyo' },
    {
      start: { dateTime: '2026-03-05T10:00:00', timeZone: 'Asia/Tokyo' },
      end: { dateTime: '2026-03-05T10:45:00', timeZone: 'Asia/Tokyo' },
    },
  ],
  [
    'the next day of what ends after midnight',
    { date: '2026-03-05', start: '21:00', end: '01:00', timeZone: 'Asia/Tokyo' },
    {
      start: { dateTime: '2026-03-05T21:00:00', timeZone: 'Asia/Tokyo' },
      end: { dateTime: '2026-03-06T01:00:00', timeZone: 'Asia/Tokyo' },
    },
  ],
  [
    'no place, no pillar and no list as such',
    { location: null, pillarId: null, boardId: null, tags: ['a', 'b'] },
    {
      location: '',
      extendedProperties: { private: { orvanePillar: 'none', orvaneBoard: '', orvaneTags: 'a,b' } },
    },
  ],
  [
    'the pillar of the calendar as no choice',
    { pillarId: undefined },
    { extendedProperties: { private: { orvanePillar: '' } } },
  ],
])('it says %s', (_, fields, body) => {
  expect(googleEventBody(fields)).toEqual(body);
});
