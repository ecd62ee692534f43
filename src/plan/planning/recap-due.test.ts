/*
 * Checks isRecapDue on both sides of the moment at which each cadence comes round. Each row has a
 * recap, moments at which it must be due, and moments at which it must not be.
 */
import { expect, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
import type { Recap } from '#plan/document/review-types.ts';
import { isRecapDue } from './recap-due.ts';

const recap = (
  cadence: Recap['cadence'],
  anchor: number | null,
  lastRunAt: string | null,
  hourOfDay = 0,
) => ({
  id: 'rc-1',
  name: 'Recap',
  cadence,
  anchor,
  hourOfDay,
  enabled: true,
  steps: [],
  lastRunAt,
  order: 0,
});

// An anchor of 0 is Sunday, and a weekly recap without one falls on Monday. A monthly anchor of 31
// is cut to 28, so after a run on 28 April the next is due on 28 May. An hour counts for daily
// recaps only.
test.each<[string, Recap, due: string[], notDue: string[]]>([
  ['daily, never run', recap('daily', null, null, 18), ['2024-05-06T18:00Z'], ['2024-05-06T17:59Z']],
  [
    'daily, run at its hour',
    recap('daily', null, '2024-05-06T18:30Z', 18),
    ['2024-05-07T18:00Z', '2024-05-08T09:00Z'],
    ['2024-05-06T19:00Z', '2024-05-07T17:59Z'],
  ],
  [
    'weekly, run on Saturday',
    recap('weekly', 0, '2024-05-04T12:00Z'),
    ['2024-05-05T00:00Z'],
    ['2024-05-04T23:59Z'],
  ],
  [
    'weekly, once daily at an hour',
    recap('weekly', 0, '2024-05-05T10:00Z', 18),
    ['2024-05-12T00:00Z'],
    ['2024-05-05T18:00Z', '2024-05-11T23:59Z'],
  ],
  [
    'weekly without a day',
    recap('weekly', null, '2024-05-05T12:00Z'),
    ['2024-05-06T00:00Z'],
    ['2024-05-05T13:00Z'],
  ],
  [
    'monthly, on a day that some months lack',
    recap('monthly', 31, '2024-04-28T12:00Z'),
    ['2024-05-28T00:00Z'],
    ['2024-05-27T12:00Z'],
  ],
  [
    'quarterly',
    recap('quarterly', 1, '2024-03-30T12:00Z'),
    ['2024-04-01T00:00Z', '2024-06-30T00:00Z'],
    ['2024-03-31T12:00Z'],
  ],
  ['switched off', { ...recap('daily', null, null), enabled: false }, [], ['2024-05-06T12:00Z']],
])('a recap is due from the hour on which it comes round: %s', (_, given, due, notDue) => {
  setClock('2024-01-01T00:00Z');
  // Both lists are filtered down to the moments that are wrong, so a failure names them instead of
  // only saying false.
  expect(due.filter((moment) => !isRecapDue(given, new Date(moment)))).toEqual([]);
  expect(notDue.filter((moment) => isRecapDue(given, new Date(moment)))).toEqual([]);
});
