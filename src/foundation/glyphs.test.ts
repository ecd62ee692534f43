/*
 * Checks the glyph table as a whole, then the search with sample queries. The counts and expected
 * results are written out by hand, so adding, moving or rewording a glyph can mean updating them
 * here too.
 */
import { expect, test } from 'vitest';
import { glyphGroups, glyphWords, searchGlyphs } from './glyphs.ts';
import { iconPaths } from './ui/icons.ts';

const glyphs = glyphGroups.flatMap((group) => group.glyphs);

test('every glyph is offered once, can be drawn, and can be searched for', () => {
  expect(glyphGroups.map((group) => group.glyphs.length)).toEqual([25, 24, 24, 24, 16, 24, 24, 24]);
  // 185 is the sum of the group sizes above, so a glyph listed twice makes the set smaller and
  // fails here.
  expect(new Set(glyphs).size).toBe(185);
  const icons = glyphs.filter((glyph) => glyph.startsWith('i:')).map((glyph) => glyph.slice(2));
  expect(icons.filter((name) => !(name in iconPaths))).toEqual([]);
  expect(glyphs.filter((glyph) => !/^[a-z]+( [a-z]+){0,4}$/.test(glyphWords(glyph)))).toEqual([]);
  // Without the variation selector, devices draw these as text, and without the joiners a family is three people.
  expect(glyphs.filter((glyph) => glyph.includes('\u{FE0F}'))).toHaveLength(34);
  expect(glyphs).toContain('\u{1F468}\u{200D}\u{1F469}\u{200D}\u{1F467}');
});

test.for([
  ['gym', '🏋️ 💪'],
  ['gym lift', '🏋️ 💪'],
  ['gym cardio', ''],
  ['Home ', 'i:home 🏠 🏡'],
  ['ho', 'i:home 🏠 🏡 🪴 🏀 ✈️ 🏖️ 🔥'],
  ['money', 'i:money 💰 💵 🪙'],
  [' ', ''],
] as const)('“%s” finds %s', ([query, found]) => {
  expect(searchGlyphs(query).join(' ')).toBe(found);
});
