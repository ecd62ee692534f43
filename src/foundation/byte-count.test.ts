import { expect, test } from 'vitest';
import { formatBytes } from './byte-count.ts';

test('bytes are told in the largest unit that they fill', () => {
  const counts = [1023, 1024, 1.5 * 1024 ** 2, 2 * 1024 ** 3, Number.POSITIVE_INFINITY];
  expect(counts.map(formatBytes)).toEqual(['1023 B', '1 KB', '1.5 MB', '2 GB', 'Unlimited']);
});
