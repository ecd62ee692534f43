import { expect, test } from 'vitest';
import { matchScore } from './text-match.ts';

test('the better a text matches the query, the higher it scores', () => {
  expect(matchScore('Groceries', 'GROCERIES')).toBe(1000);
  expect(matchScore('Groceries', 'gro')).toBe(791);
  expect(matchScore('Buy groceries', 'gro')).toBe(586);
  expect(matchScore('#work', 'work')).toBe(594);
  expect(matchScore('Groceries', 'cer')).toBe(391);
  expect(matchScore('Groceries', 'grc')).toBe(119);
  expect(matchScore('x'.repeat(900), 'x')).toBe(600);
});

test('scattered letters only match a query of three letters or more in a short text', () => {
  expect(matchScore('Groceries', 'gc')).toBe(0);
  expect(matchScore('Groceries', 'grc', false)).toBe(0);
  expect(matchScore(`Groceries${' '.repeat(32)}`, 'grc')).toBe(0);
  expect(matchScore('Groceries', 'gcr')).toBe(117);
  expect(matchScore('Groceries', '')).toBe(0);
});
