import { isField } from '#shell/typing.ts';

/**
 * Makes typing go to the message field after the person has pressed something in the conversation. Otherwise, single
 * letters would work as shortcuts.
 */
export function typeOnIn(conversation: HTMLElement): void {
  conversation.addEventListener('keydown', (event) => {
    const isLetter = event.key.length === 1 && event.key !== ' ';
    if (!isLetter || event.ctrlKey || event.metaKey || event.altKey || isField(event.target)) return;
    event.stopPropagation();
    // The browser then types the letter into the field.
    conversation.querySelector<HTMLElement>('.coach-input')?.focus();
  });
}
