import { assistantChat } from '#cloud/assistant/assistant-chat.ts';
import { registerLayer } from '#shell/layers.ts';

// The Assistant reads the plan of the account, which gets to know of changes a moment later: of what was just added, and of
// what was just made private.
registerLayer(({ sync }) => {
  assistantChat.sendNews = async () => {
    if (sync?.hasUnsynced) await sync.run();
  };
});
