import { assistantChat } from '#cloud/assistant/assistant-chat.ts';
import { registerLayer } from '#shell/layers.ts';

// The Assistant reads the plan that is stored in the account. Before each message, unsynced changes are sent there, so
// that it knows about new items and about what was just made private.
registerLayer(({ sync }) => {
  assistantChat.sendNews = async () => {
    if (sync?.hasUnsynced) await sync.run();
  };
});
