import { expect, test } from 'vitest';
import { allTagPaths, countTagged, hasTag, normalizeTag, removeTagPath, renameTagPath } from './tag-paths.ts';

test.each([
  ['  #Home  Garden//Roses/ ', 'home-garden/roses'],
  ['##a/b_1', 'a/b_1'],
  ['café', null],
  ['#', null],
  ['/', null],
  ['a#b', null],
])('the typed tag "%s" is stored as %s', (typed, path) => {
  expect(normalizeTag(typed)).toBe(path);
});

test('a tag includes the tags under it, but not longer words that start the same', () => {
  expect(hasTag(['home/garden'], 'home')).toBe(true);
  expect(hasTag(['homework'], 'home')).toBe(false);
  expect(hasTag(undefined, 'home')).toBe(false);
  expect(countTagged([{ tags: ['a/b', 'a'] }, { tags: ['ab'] }, {}], 'a')).toBe(1);
  expect(allTagPaths([{ tags: ['b/c'] }, {}, { tags: ['a', 'b'] }])).toEqual(['a', 'b', 'b/c']);
});

test('renaming or removing a tag also applies to the tags under it', () => {
  const tags = ['home', 'home/garden', 'homework'];
  expect(renameTagPath(tags, 'home', 'house')).toEqual(['house', 'house/garden', 'homework']);
  expect(renameTagPath(['a', 'b'], 'a', 'b')).toEqual(['b']);
  expect(removeTagPath(tags, 'home')).toEqual(['homework']);
});
