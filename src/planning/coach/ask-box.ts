import { renderComposer } from '#assistant/chat/composer.ts';
import { showConversation } from '#assistant/chat/dock.ts';
import { assistantChat } from '#cloud/assistant/assistant-chat.ts';
import { standingDiv } from '#foundation/ui/parts.ts';
import { isTouchScreen } from '#foundation/ui/screen-mode.ts';

/**
 * The field in the coach's popup for asking the Assistant. While the person types, the suggestions below it are hidden.
 */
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
    // On a touch screen, the focus would open the keyboard, which covers the suggestions.
    if (isTouchScreen()) return;
    // The popup focuses itself after it has opened. The focus moves to the field right after that.
    queueMicrotask(() => {
      const field = box.querySelector('textarea');
      field?.focus();
      field?.setSelectionRange(field.value.length, field.value.length);
    });
  });
}
