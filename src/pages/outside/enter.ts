import type { AccountSync } from '#cloud/engines.ts';
import { aheadOfUse } from '#foundation/ahead-of-use.ts';
import { type BlockKind, registerBlockKinds } from '#pages/block-kinds.ts';
import { whenShellStarts } from '#shell/layers.ts';
import { placeFor } from '#shell/place-for.ts';

// Blocks that show what comes from outside, as pages know them until they are there.

let account: AccountSync | undefined;
whenShellStarts(({ sync }) => {
  account = sync;
});

const blocks = aheadOfUse(async () => {
  const { setFeedHeaders } = await import('./read-feed.ts');
  setFeedHeaders(async (): Promise<Record<string, string>> => {
    const token = await account?.accessToken();
    return token ? { authorization: `Bearer ${token}` } : {};
  });
  await import('./outside-blocks.ts');
});
const kind: BlockKind = { draw: () => placeFor(blocks) };
registerBlockKinds({ music: kind, news: kind, video: kind, weather: kind, website: kind });
