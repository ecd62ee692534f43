/*
 * Checks that cutting keeps surrogate pairs and joined emoji whole, and that names match despite
 * case and spacing.
 */
import { expect, test } from 'vitest';
import { cutGraphemes, cutText, firstCharacter, sameName } from '#foundation/text.ts';

/**
 * Three emoji of two code units each plus two joiners make 8 code units.
 */
const family = '👨‍👩‍👧';

test('texts are never cut within a character', () => {
  expect(cutText('ab😀', 3)).toBe('ab');
  expect(cutText('ab😀', 4)).toBe('ab😀');
  expect(cutText('abcd', 2)).toBe('ab');
  expect(cutGraphemes(family + 'x', 8)).toBe(family);
  expect(cutGraphemes(family + family, 12)).toBe(family);
  expect(firstCharacter('😀 fun')).toBe('😀');
  expect(firstCharacter('')).toBe('');
});

test('names are compared without case and extra spaces', () => {
  expect(sameName(' Home   Office ', 'home office')).toBe(true);
  expect(sameName('home', 'homes')).toBe(false);
});
