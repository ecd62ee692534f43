import { expect, test } from 'vitest';
import { matchScore, searchForm } from './text-match.ts';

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

test.each([
  ['Zürich, Café, Dvořák', 'zurich, cafe, dvorak'],
  ['ZU\u0308RICH', 'zurich'],
  ['Straße, smørrebrød, Łódź, İzmir, Ağrı', 'strasse, smorrebrod, lodz, izmir, agri'],
  ['Tiếng Việt', 'tieng viet'],
  // These are letters of their own, not accented ones.
  ['Йод, がく, 한국', 'йод, がく, 한국'],
])('%s is found however one types its accents', (text, form) => {
  expect(searchForm(text)).toBe(form);
  expect(searchForm(text.normalize('NFD'))).toBe(form);
});
