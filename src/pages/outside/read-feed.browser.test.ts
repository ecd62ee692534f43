import { expect, test } from 'vitest';
import { parseFeed } from './read-feed.ts';

test('a summary with a million "<" characters does not block the page', () => {
  const summary = '&lt;'.repeat(1_000_000);
  const item = `<item><title>Tea</title><link>https://example.com/tea</link><description>${summary}</description></item>`;
  const begun = performance.now();
  const [story] = parseFeed(`<rss><channel><title>The Post</title>${item}</channel></rss>`);
  expect(story?.summary).toMatch(/^<+$/);
  expect(performance.now() - begun).toBeLessThan(5_000);
});

test('a headline is shown without its formats, but with the tags that it is about', () => {
  const titles = ['&lt;i&gt;E. coli&lt;/i&gt; in H&lt;sub&gt;2&lt;/sub&gt;O', 'Why &lt;video&gt; won'];
  const items = titles.map(
    (title) => `<item><title>${title}</title><link>https://example.com/</link></item>`,
  );
  const stories = parseFeed(`<rss><channel><title>The Post</title>${items.join('')}</channel></rss>`);
  expect(stories.map(({ title }) => title)).toEqual(['E. coli in H2O', 'Why <video> won']);
});
