/*
 * Checks which stories a news block shows, when it still needs setting up, how the age of a story
 * is written, and that the offered feeds are distinct. Times are counted back from one fixed
 * moment, so the results do not depend on the clock.
 */
import { expect, test } from 'vitest';
import type { BlockConfig } from '#plan/document/layout-types.ts';
import { type NewsItem, newsAge, newsLimit, newsNeedsSetup, newsToShow } from './news.ts';
import { newsSources, newsStarterFeeds } from './news-sources.ts';

const now = Date.parse('2026-12-25T12:00:00Z');
const hour = 3_600_000;

function story(title: string, hoursAgo?: number, fields: Partial<NewsItem> = {}): NewsItem {
  // Zero stands for a story without a date.
  const at = hoursAgo === undefined ? 0 : now - hoursAgo * hour;
  return { title, link: `https://example.com/${title}`, at, source: 'Paper', summary: '', ...fields };
}

const shown = (config: BlockConfig, items: NewsItem[]) =>
  newsToShow(config, items, now).map(({ title }) => title);

test('a block shows the newest headlines of its window, each once, and those without a date last', () => {
  const items = [
    story('Undated'),
    story('Old', 30),
    story('Morning', 5),
    story('Noon', 0.1),
    story('Morning again', 5, { link: 'https://example.com/Morning' }),
  ];
  // Old is 30 hours back and falls outside the default window. "Morning again" has the same link
  // as Morning, so only one of them is shown.
  expect(shown({}, items)).toEqual(['Noon', 'Morning', 'Undated']);
  // A window of 0 sets no bound on age.
  expect(shown({ within: 0 }, items)).toEqual(['Noon', 'Morning', 'Old', 'Undated']);
  // Morning is within six hours as well, so a limit of 0 still lets one story through.
  expect(shown({ within: 6, limit: 0 }, items)).toEqual(['Noon']);
  expect([newsLimit(99), newsLimit('many')]).toEqual([50, 8]);
});

test('a keyword is a word of its own, in any script', () => {
  const items = [
    story('AI reads letters', 1),
    story('A fair said', 1),
    story('Markets', 1, { summary: 'What ai does to C++ shops' }),
    story('Über-Äpfel', 1),
  ];
  // "fair" and "said" contain the letters but not the word. Case is ignored, and the summary is
  // searched too.
  expect(shown({ keywords: 'AI' }, items)).toEqual(['AI reads letters', 'Markets']);
  expect(shown({ keywords: 'AI, C++', matchAll: true }, items)).toEqual(['Markets']);
  expect(shown({ keywords: 'c++\näpfel' }, items)).toEqual(['Markets', 'Über-Äpfel']);
  // The "Ä" before "pfel" counts as a letter, so this is only part of a word.
  expect(shown({ keywords: 'pfel' }, items)).toEqual([]);
});

test('a block has something to read with a feed, or with words to search for', () => {
  const needsSetup = (config: BlockConfig) => newsNeedsSetup({ config });
  expect(needsSetup({ feeds: 'ftp://example.com\n' })).toBe(true);
  expect(needsSetup({ feeds: ' https://example.com/feed' })).toBe(false);
  // Separators alone amount to no keywords.
  expect(needsSetup({ searchKeywords: true, keywords: ' , ' })).toBe(true);
  expect(needsSetup({ searchKeywords: true, keywords: 'tea' })).toBe(false);
});

test.each([
  [0, '1m'],
  [0.99, '59m'],
  [1.6, '2h'],
  [47, '47h'],
  [60, '3d'],
])('%s hours ago is written as %s', (hours, words) => {
  // 0.99 hours is 59.4 minutes, written as 59m, while 60 hours is 2.5 days, written as 3d. Nothing
  // is younger than 1m.
  expect(newsAge(now - hours * hour, now)).toBe(words);
});

test('every offered feed has an address of its own', () => {
  const addresses = newsSources.flatMap(({ feeds }) => feeds.map(({ address }) => new URL(address).href));
  // This is the number of feeds in all groups, to be raised with each one added. `new URL` also
  // throws on an address that cannot be parsed.
  expect(new Set(addresses).size).toBe(31);
  expect(newsStarterFeeds).toHaveLength(5);
});
