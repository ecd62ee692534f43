/*
 * Registers block kinds by name, each with a function that imports its module and returns the
 * kind.
 */
import { accountHeaders } from '#cloud/account/account-access.ts';
import { lateBlockKind, registerBlockKinds } from '#pages/block-kinds.ts';

// Blocks with content from other services. Their code loads later.

registerBlockKinds({
  music: lateBlockKind(async () => (await import('./music.ts')).musicBlock),
  news: lateBlockKind(async () => {
    const [{ setFeedHeaders }, { newsBlock }] = await Promise.all([
      import('./read-feed.ts'),
      import('./news.ts'),
    ]);
    // The headers are set before the news kind is handed over, so they are in place before a news
    // block can be drawn.
    setFeedHeaders(accountHeaders);
    return newsBlock;
  }),
  video: lateBlockKind(async () => (await import('./video.ts')).videoBlock),
  weather: lateBlockKind(async () => (await import('./weather.ts')).weatherBlock),
  website: lateBlockKind(async () => (await import('./website.ts')).websiteBlock),
});
