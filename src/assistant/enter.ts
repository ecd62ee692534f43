import { aheadOfUse } from '#foundation/ahead-of-use.ts';
import { drawnLate } from '#foundation/ui/late.ts';
import { registerPages } from '#shell/page-builders.ts';
import './apps/connect-layer.ts';

// Registers the Assistant with the rest of the application. Its screens load later, before they are used.

registerPages({ chat: drawnLate(async () => (await import('./chat/chat-page.ts')).renderChatPage) });

aheadOfUse(() => import('./chat/dock.ts'));
