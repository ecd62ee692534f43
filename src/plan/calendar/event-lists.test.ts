/*
 * Checks how fetched event lists are compared and how records with a repeated id are reduced to
 * one.
 */
import { expect, test } from 'vitest';
import { makeEvent } from '#kit/plans.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import { keepLastById, sameEventList } from './event-lists.ts';

test('a fetch that brings the same events is no change', () => {
  const lunch = makeEvent('Lunch', '2026-03-02', { tags: ['a', 'b'] });
  const call = makeEvent('Call', '2026-03-02');
  // Reversed keys and another syncedAt must not count as a change, but the order inside an array
  // such as tags does.
  const fetched = Object.fromEntries(Object.entries({ ...lunch, syncedAt: '2026-03-02T08:00Z' }).reverse());
  expect(sameEventList([lunch, call], [call, fetched as unknown as CalendarEvent])).toBe(true);
  expect(sameEventList([lunch], [{ ...lunch, tags: ['b', 'a'] }])).toBe(false);
  expect(sameEventList([lunch], [lunch, call])).toBe(false);
});

test('of records with the same id, only the last one is kept', () => {
  const [old, other, latest] = [
    { id: 'a', n: 1 },
    { id: 'b', n: 2 },
    { id: 'a', n: 3 },
  ];
  // The kept record stays at its own place, after b, and doesn't move up to that of the first a.
  expect(keepLastById([old, other, latest])).toEqual([other, latest]);
});
