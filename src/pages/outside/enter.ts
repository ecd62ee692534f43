import type { AccountSync } from '#cloud/engines.ts';
import { lateBlockKind, registerBlockKinds } from '#pages/block-kinds.ts';
import { whenShellStarts } from '#shell/layers.ts';

// Blocks with content from other services. Their code loads later.

let account: AccountSync | undefined;
whenShellStarts(({ sync }) => {
  account = sync;
});

registerBlockKinds({
  music: lateBlockKind(async () => (await import('./music.ts')).musicBlock),
  news: lateBlockKind(async () => {
    const [{ setFeedHeaders }, { newsBlock }] = await Promise.all([
      import('./read-feed.ts'),
      import('./news.ts'),
    ]);
    setFeedHeaders(async (): Promise<Record<string, string>> => {
      const token = await account?.accessToken();
      return token ? { authorization: `Bearer ${token}` } : {};
    });
    return newsBlock;
  }),
  video: lateBlockKind(async () => (await import('./video.ts')).videoBlock),
  weather: lateBlockKind(async () => (await import('./weather.ts')).weatherBlock),
  website: lateBlockKind(async () => (await import('./website.ts')).websiteBlock),
});
