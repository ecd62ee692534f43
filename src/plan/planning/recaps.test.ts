/*
 * Checks the recaps that a new plan starts with, the words for when one is next due, and the order
 * of those that are due. The recaps under test are made from the defaults, so changing a default
 * name, hour or anchor can break these tests.
 */
import { expect, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { makePlan } from '#kit/plans.ts';
import type { Recap } from '#plan/document/review-types.ts';
import {
  defaultRecaps,
  dueRecaps,
  recapDueText,
  reviewSectionBlurbs,
  reviewSectionTitles,
} from './recaps.ts';

/**
 * One counter serves all prefixes, so the ids run rc-0, rs-1, rs-2, rc-3 and so on.
 */
function countingIds(): (prefix: string) => string {
  let count = 0;
  return (prefix) => `${prefix}-${count++}`;
}

function makeRecap(name: string, fields: Partial<Recap> = {}): Recap {
  const recap = defaultRecaps(countingIds()).find((each) => each.name === name);
  // Without this, a renamed default would give a recap with hardly any fields and a confusing
  // failure later.
  if (!recap) throw new Error(`No recap is called ${name}`);
  return { ...recap, ...fields };
}

test('the recaps of a new plan have unique ids, and texts for all their sections', () => {
  const recaps = defaultRecaps(countingIds());
  const steps = recaps.flatMap((recap) => recap.steps);
  expect(new Set([...recaps, ...steps].map(({ id }) => id)).size).toBe(recaps.length + steps.length);
  // A scope without a title or a blurb gives undefined here, which the type of the two records
  // doesn't catch.
  expect(steps.every(({ scope }) => reviewSectionTitles[scope] && reviewSectionBlurbs[scope])).toBe(true);
});

// 2026-04-12 is a Sunday.
test.each<[string, Partial<Recap>, now: string, text: string]>([
  ['Daily close', {}, '2026-04-16T17:59:00Z', 'this evening'],
  ['Daily close', {}, '2026-04-16T18:00:00Z', 'due now'],
  ['Daily close', { lastRunAt: '2026-04-16T18:30:00Z' }, '2026-04-16T19:00:00Z', 'tomorrow'],
  ['Daily close', { lastRunAt: '2026-04-16T18:30:00Z' }, '2026-04-17T10:00:00Z', 'this evening'],
  ['Daily close', { lastRunAt: '2026-04-15T17:00:00Z' }, '2026-04-16T10:00:00Z', 'due now'],
  ['Daily close', { hourOfDay: 9 }, '2026-04-16T08:00:00Z', 'this morning'],
  ['Daily close', { hourOfDay: null }, '2026-04-16T00:00:00Z', 'due now'],
  ['Weekly reset', { lastRunAt: '2026-04-11T12:00:00Z' }, '2026-04-12T00:00:00Z', 'due now'],
  ['Weekly reset', { lastRunAt: '2026-04-12T12:00:00Z' }, '2026-04-18T23:59:00Z', 'next week'],
  ['Weekly reset', { anchor: null, lastRunAt: '2026-04-12T12:00:00Z' }, '2026-04-13T00:00:00Z', 'due now'],
  ['Quarterly', { lastRunAt: '2026-03-30T12:00:00Z' }, '2026-03-31T12:00:00Z', 'next quarter'],
  ['Quarterly', { lastRunAt: '2026-03-30T12:00:00Z' }, '2026-04-01T00:00:00Z', 'due now'],
  [
    'Quarterly',
    { cadence: 'monthly', anchor: 31, lastRunAt: '2026-03-28T12:00:00Z' },
    '2026-04-27T12:00:00Z',
    'next month',
  ],
])('%s with %o at %s is %s', (name, fields, now, text) => {
  // The text is asked for without a time, so it follows the clock. For example, a daily close run
  // at 18:30 reads tomorrow at 19:00, and this evening at 10:00 the next day.
  setClock(now);
  expect(recapDueText(makeRecap(name, fields))).toBe(text);
});

test('due recaps come in order, without those that are switched off', () => {
  // None of these has ever run, so only the switch keeps Quarterly out. They are given in reverse
  // to show that the result is sorted by order.
  const recaps = [
    makeRecap('Quarterly', { enabled: false }),
    makeRecap('Weekly reset'),
    makeRecap('Daily close', { hourOfDay: null }),
  ];
  const due = dueRecaps(makePlan({ recaps }), new Date('2026-04-16T12:00:00Z'));
  expect(due.map(({ name }) => name)).toEqual(['Daily close', 'Weekly reset']);
});
