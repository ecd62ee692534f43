import { aheadOfUse } from '#foundation/ahead-of-use.ts';
import { drawnLate } from '#foundation/ui/late.ts';
import { registerFramePieces } from '#shell/frame-pieces.ts';
import { registerPages } from '#shell/page-builders.ts';
import { dockUnread } from './chat/dock-unread.ts';
import './apps/connect-layer.ts';

// The Assistant as the rest of the application knows it. Its screens load ahead of their use.

registerPages({ chat: drawnLate(async () => (await import('./chat/chat-page.ts')).renderChatPage) });

registerFramePieces({ assistantHasUnread: dockUnread });
aheadOfUse(() => import('./chat/dock.ts'));
