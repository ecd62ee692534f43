import { aheadOfUse } from '#foundation/ahead-of-use.ts';
import { follow } from '#foundation/ui/following.ts';
import { registerFramePieces } from '#shell/frame-pieces.ts';
import { whenShellStarts } from '#shell/layers.ts';
import { registerPages } from '#shell/page-builders.ts';
import { placeFor } from '#shell/place-for.ts';
import { drawBetweenFields } from '#shell/typing.ts';
import { dockUnread } from './chat/dock-unread.ts';
import './apps/connect-layer.ts';

// The Assistant as the rest of the application knows it. Its screens load ahead of their use.

const chatPage = aheadOfUse(() => import('./chat/chat-page.ts'));
registerPages({ chat: () => placeFor(chatPage) });

registerFramePieces({ assistantHasUnread: dockUnread });
whenShellStarts(({ sidebar }) => {
  aheadOfUse(async () => {
    await import('./chat/dock.ts');
    // Before the plan may be seen there is nothing to follow.
    if (sidebar.isConnected) drawBetweenFields(follow)();
  });
});
