import { renderComposer } from '#assistant/chat/composer.ts';
import { showConversation } from '#assistant/chat/dock.ts';
import { assistantChat } from '#cloud/assistant/assistant-chat.ts';
import { standingDiv } from '#foundation/ui/parts.ts';
import { isTouchScreen } from '#foundation/ui/screen-mode.ts';

/** Where the person asks the Assistant something, above what it suggests by itself; that gives way while they write. */
export function renderAskBox(close: () => void): HTMLElement {
  return standingDiv('coach-ask', undefined, (box) => {
    const markTyping = () => box.classList.toggle('is-typing', assistantChat.draft.trim() !== '');
    const onSent = () => {
      close();
      showConversation();
    };
    box.append(renderComposer({ placeholder: 'Ask Assistant anything…', onSent }));
    box.addEventListener('input', markTyping);
    markTyping();
    // A keyboard on the screen would cover the suggestions.
    if (isTouchScreen()) return;
    // The window takes the focus itself when it has opened; the first letter belongs here already.
    queueMicrotask(() => {
      const field = box.querySelector('textarea');
      field?.focus();
      field?.setSelectionRange(field.value.length, field.value.length);
    });
  });
}
