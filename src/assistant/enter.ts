import { aheadOfUse } from '#foundation/ahead-of-use.ts';
import { registerFramePieces } from '#shell/frame-pieces.ts';
import { registerPages } from '#shell/page-builders.ts';
import { placeFor } from '#shell/place-for.ts';
import { dockUnread } from './chat/dock-unread.ts';
import './apps/connect-layer.ts';

// The Assistant as the rest of the application knows it. Its screens load ahead of their use.

const chatPage = aheadOfUse(() => import('./chat/chat-page.ts'));
registerPages({ chat: () => placeFor(chatPage) });

registerFramePieces({ assistantHasUnread: dockUnread });
aheadOfUse(() => import('./chat/dock.ts'));
