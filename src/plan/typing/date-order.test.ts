import { expect, test, vi } from 'vitest';
import { makePlan } from '#kit/plans.ts';
import { parseTypedLine } from './typed-line.ts';

vi.mock(import('#foundation/dates.ts'), async (original) => ({
  ...(await original()),
  writesMonthFirst: () => false,
}));

test.each([
  ['Renew insurance 12/11', '2026-11-12', null],
  ['Renew insurance 12/11/27', '2027-11-12', null],
  ['Renew insurance 11/25', '2026-11-25', null],
  ['Leave 2/11 - 6/11', '2026-11-02', '2026-11-06'],
])('in a language that writes the day first, "%s" begins on %s', (line, first, last) => {
  const { scheduledFor, lastDay } = parseTypedLine(makePlan(), line, '2026-10-14', { forEvent: true });
  expect([scheduledFor, lastDay]).toEqual([first, last]);
});
