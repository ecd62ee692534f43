import { aheadOfUse } from '#foundation/ahead-of-use.ts';
import { drawnLate } from '#foundation/ui/late.ts';
import { registerFramePieces } from '#shell/frame-pieces.ts';
import { registerPages } from '#shell/page-builders.ts';
import { dockUnread } from './chat/dock-unread.ts';
import './apps/connect-layer.ts';

// Registers the Assistant with the rest of the application. Its screens load later, before they are used.

registerPages({ chat: drawnLate(async () => (await import('./chat/chat-page.ts')).renderChatPage) });

registerFramePieces({ assistantHasUnread: dockUnread });
aheadOfUse(() => import('./chat/dock.ts'));
