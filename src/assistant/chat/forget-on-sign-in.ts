import { storedSession } from '#cloud/account/session.ts';
import { assistantChat } from '#cloud/assistant/assistant-chat.ts';
import { registerLayer } from '#shell/layers.ts';

let whose = storedSession()?.userId;

// When another person signs in, the previous person's conversation is removed.
registerLayer(() => {
  const person = storedSession()?.userId;
  if (person === whose) return;
  whose = person;
  assistantChat.forget();
});
