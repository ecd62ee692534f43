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
