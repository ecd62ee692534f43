import { expect, test } from 'vitest';
import { growthOf } from '#kit/growth.ts';
import { parseFeed } from './read-feed.ts';

const feedOf = (items: string) => `<rss><channel><title>The Post</title>${items}</channel></rss>`;
const link = '<link>https://example.com/tea</link>';

test('a summary of very many "<" characters does not stop the page', async () => {
  const read = (text: string) => expect(parseFeed(text)[0]?.summary).toMatch(/^<+$/);
  const feed = (size: number) =>
    feedOf(`<item><title>Tea</title>${link}<description>${'&lt;'.repeat(size)}</description></item>`);
  expect(await growthOf(read, feed, 5_000)).toBeLessThan(20);
});

test('of items inside one another, only the outer one is read', () => {
  const item = `<item><title>Tea</title>${link}<description>`;
  const stories = parseFeed(feedOf(`${item.repeat(200)}Green${'</description></item>'.repeat(200)}`));
  expect(stories.map(({ title }) => title)).toEqual(['Tea']);
});

test('a headline is shown without its formats, but with the tags that it is about', () => {
  const titles = ['&lt;i&gt;E. coli&lt;/i&gt; in H&lt;sub&gt;2&lt;/sub&gt;O', 'Why &lt;video&gt; won'];
  const items = titles.map((title) => `<item><title>${title}</title>${link}</item>`);
  const stories = parseFeed(feedOf(items.join('')));
  expect(stories.map(({ title }) => title)).toEqual(['E. coli in H2O', 'Why <video> won']);
});
