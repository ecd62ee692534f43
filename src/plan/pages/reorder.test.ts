/*
 * Checks where a dropped item lands and how records trade their order values.
 */
import { expect, test } from 'vitest';
import { dropIndex, moveInList, orderValuesFor, reorderValues } from './reorder.ts';

/**
 * Two records share the value 3, and the array is not sorted by order.
 */
const records = [
  { id: 'a', order: 3 },
  { id: 'b', order: 10 },
  { id: 'c', order: 3 },
  { id: 'd', order: 40 },
];

test('the target of a drop is counted before the item is taken out', () => {
  expect([
    dropIndex(1, 3),
    dropIndex(3, 1),
    dropIndex(1, 3, false),
    dropIndex(0, 0),
    dropIndex(0, -2),
  ]).toEqual([2, 1, 3, 0, 0]);
  expect(moveInList(['a', 'b', 'c'], 'a', 9)).toEqual(['b', 'c', 'a']);
  const list = ['a'];
  expect(moveInList(list, 'x', 0)).toBe(list);
});

test('records exchange their order values, and no new values are added', () => {
  expect([...orderValuesFor(records, ['d', 'gone', 'b'])]).toEqual([
    ['d', 3],
    ['b', 3],
    ['a', 10],
    ['c', 40],
  ]);
  // Index 3 becomes 2 once a is taken out, so b, c, a, d receive the sorted values 3, 3, 10, 40.
  expect([...reorderValues(records, 'a', 3)]).toEqual([
    ['b', 3],
    ['c', 3],
    ['a', 10],
    ['d', 40],
  ]);
  expect(reorderValues(records, 'gone', 0).size).toBe(0);
});
