/*
 * Checks how two changed copies of plain data are merged against the value before both changes,
 * how such values are compared, and how two maps are joined. Small builders make the strokes,
 * sessions and records that a table of cases feeds to the merge. Nothing is shared between cases,
 * so their order is free.
 */
import { expect, test } from 'vitest';
import { alike, mergeJsonValues, mergeKeyed } from './merge-values.ts';

/**
 * Colour and size are fixed, so strokes differ in `p` alone. Two with equal `p` get the same name,
 * and the second is told apart by an added "+".
 */
const stroke = (p: string) => ({ t: 'pen', c: '#1f2328', s: 4, p });
/**
 * Different `taskId`s make the merge take one session whole, the one with the larger `at`: 3 beats
 * 2 below.
 */
const session = (taskId: string, elapsedMs: number, at: number) => ({ taskId, elapsedMs, at });
const items = (...ids: string[]) => ids.map((id) => ({ id }));

// Each row holds a label, the base, mine, theirs and the expected result. List order counts: with
// base a, mine a b and theirs c a, mine leads, and c stood before any shared item, so it comes
// first: c a b.
test.each<[string, unknown, unknown, unknown, unknown]>([
  ['only theirs changed', 1, 1, 2, 2],
  ['only mine changed', 1, 2, 1, 2],
  ['both changed', 1, 2, 3, 2],
  ['different keys changed', { a: 1, b: 1 }, { a: 2, b: 1 }, { a: 1, b: 3, c: 4 }, { a: 2, b: 3, c: 4 }],
  ['a key was removed', { a: 1, b: 1 }, { a: 1 }, { a: 2, b: 1 }, { a: 2 }],
  ['a key that every object has', {}, { toString: 1 }, { a: 1 }, { toString: 1, a: 1 }],
  ['records were added on both sides', items('a'), items('a', 'b'), items('c', 'a'), items('c', 'a', 'b')],
  ['a record was removed, another added', items('a', 'b'), items('b'), items('a', 'b', 'c'), items('b', 'c')],
  [
    'a record was removed here and changed there',
    [{ id: 'a', n: 1 }],
    items('b'),
    [{ id: 'a', n: 2 }],
    [{ id: 'a', n: 2 }, { id: 'b' }],
  ],
  [
    'both drew on a sketch, and one erased something',
    [stroke('1,1,55'), stroke('2,2,55')],
    [stroke('2,2,55'), stroke('3,3,55')],
    [stroke('1,1,55'), stroke('2,2,55'), stroke('4,4,55')],
    [stroke('2,2,55'), stroke('4,4,55'), stroke('3,3,55')],
  ],
  [
    'both drew on a sketch, and the same dot is there twice',
    [],
    [stroke('1,1,55'), stroke('1,1,55')],
    [stroke('4,4,55')],
    [stroke('4,4,55'), stroke('1,1,55'), stroke('1,1,55')],
  ],
  [
    'a focus session was paused here, and one on another task begun there later',
    session('a', 0, 1),
    session('a', 600, 2),
    session('b', 0, 3),
    session('b', 0, 3),
  ],
  [
    'a dedicated zone was moved here and made longer there',
    [{ id: 'z', name: 'Work', start: '09:00', end: '10:00' }],
    [{ id: 'z', name: 'Work', start: '16:00', end: '17:00' }],
    [{ id: 'z', name: 'Deep work', start: '09:00', end: '12:00' }],
    [{ id: 'z', name: 'Deep work', start: '16:00', end: '17:00' }],
  ],
  [
    'both gave a series of events another rule',
    ['RRULE:FREQ=WEEKLY', 'EXDATE:20260305'],
    ['RRULE:FREQ=DAILY', 'EXDATE:20260305'],
    ['RRULE:FREQ=MONTHLY', 'EXDATE:20260305', 'EXDATE:20260312'],
    ['RRULE:FREQ=DAILY', 'EXDATE:20260305', 'EXDATE:20260312'],
  ],
  ['both emptied it', items('a'), [], [], []],
  ['lists of plain values', [1], [1, 2], [1, 3], [1, 2]],
  ['an absent list became an empty one here, and was filled there', undefined, [], [1, 2], [1, 2]],
  [
    'both gave a board another word',
    [],
    [{ word: 'dig', kind: 'goal', id: 'g' }],
    [{ word: 'sow', kind: 'goal', id: 'g' }],
    [
      { word: 'sow', kind: 'goal', id: 'g' },
      { word: 'dig', kind: 'goal', id: 'g' },
    ],
  ],
])('merges a value when %s', (_, base, mine, theirs, expected) => {
  expect(mergeJsonValues(base, mine, theirs)).toEqual(expected);
});

// Fields with a value are counted up on one side and down on the other, so one against two leaves
// -1, which is unequal. An undefined `toString` must be skipped, or it would be compared with the
// inherited function.
test('values are alike when they mean the same', () => {
  expect(alike({ a: [1, { b: null }], c: undefined }, { a: [1, { b: null }] })).toBe(true);
  expect(alike({ a: 1 }, { a: 1, b: 1 })).toBe(false);
  expect(alike([], {})).toBe(false);
  expect(alike(null, {})).toBe(false);
  expect(alike({ toString: undefined, a: 1 }, { a: 1 })).toBe(true);
});

// `Math.max` is called for `a` only, since `b` is missing locally. Two absent maps stay undefined
// instead of becoming an empty one.
test('maps are joined, and for a key that both have, one value is picked', () => {
  expect(mergeKeyed({ a: 1 }, { a: 2, b: 3 }, Math.max)).toEqual({ a: 2, b: 3 });
  expect(mergeKeyed(undefined, undefined, Math.max)).toBeUndefined();
});
