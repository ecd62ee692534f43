/*
 * Checks the limits between units, the rounding to one decimal and the text for an infinite count.
 */
import { expect, test } from 'vitest';
import { formatBytes } from './byte-count.ts';

test('a byte count is given in the largest unit of which it has at least one', () => {
  const counts = [1023, 1024, 1.5 * 1024 ** 2, 2 * 1024 ** 3, Number.POSITIVE_INFINITY];
  expect(counts.map(formatBytes)).toEqual(['1023 B', '1 KB', '1.5 MB', '2 GB', 'Unlimited']);
});
