import { isField } from '#shell/typing.ts';

/**
 * Has whoever types on in the conversation, after pressing something there, write to the Assistant: elsewhere a letter by
 * itself opens things.
 */
export function typeOnIn(conversation: HTMLElement): void {
  conversation.addEventListener('keydown', (event) => {
    const isLetter = event.key.length === 1 && event.key !== ' ';
    if (!isLetter || event.ctrlKey || event.metaKey || event.altKey || isField(event.target)) return;
    event.stopPropagation();
    // The letter itself comes into the field as well.
    conversation.querySelector<HTMLElement>('.coach-input')?.focus();
  });
}
