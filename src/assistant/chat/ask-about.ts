import { assistantChat } from '#cloud/assistant/assistant-chat.ts';
import { closeWindows } from '#foundation/ui/windows.ts';
import { showDraft } from './composer.ts';
import { showConversation } from './dock.ts';

/** Starts a conversation with the Assistant about a goal or project. */
export function askAssistantAbout(kind: 'goal' | 'project', title: string): void {
  // The button may be in a window that covers the page.
  closeWindows();
  showConversation();
  const question = `Let's work on my ${kind}: "${title}". Look at what is already under it, tell me honestly whether it is moving, and help me fill in what is missing.`;
  if (assistantChat.state !== 'sending') {
    void assistantChat.send(question);
    return;
  }
  // While another answer is awaited, the question waits in the field for messages.
  assistantChat.draft = [assistantChat.draft.trim(), question].filter(Boolean).join('\n');
  showDraft();
}
