import { assistantChat } from '#cloud/assistant/assistant-chat.ts';
import { storedSession } from '#cloud/session.ts';
import { registerLayer } from '#shell/layers.ts';

let whose = storedSession()?.userId;

// Nothing of one person's conversation is left for the next one who signs in here.
registerLayer(() => {
  const person = storedSession()?.userId;
  if (person === whose) return;
  whose = person;
  assistantChat.forget();
});
