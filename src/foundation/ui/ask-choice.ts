import { buildElement, type Child, makeButton, makeDiv } from './element.ts';
import { openSheet } from './sheet.ts';

/** A possible answer to a question. */
export interface AskAnswer<Value> {
  label: string;
  value: Value;
  /** Whether Enter gives this answer. */
  isDefault?: boolean;
}

let dismissOpen: (() => void) | undefined;

/**
 * Asks a question in a small window. Returns the chosen answer, or null if the window was closed without one. A new
 * question replaces an open one, which then gets null.
 */
export function askChoice<Value>(
  title: string,
  body: Child,
  answers: readonly AskAnswer<Value>[],
): Promise<Value | null> {
  dismissOpen?.();
  return new Promise((resolve) => {
    let answer: Value | null = null;
    const give = (value: Value) => {
      answer = value;
      close();
    };
    const preferred = answers.find(({ isDefault }) => isDefault);
    const buttons = answers.map(({ label, value, isDefault }) =>
      makeButton(isDefault ? 'mini-btn is-main' : 'mini-btn', () => give(value), label),
    );
    const content = makeDiv('ask-body', body);
    content.addEventListener('keydown', (event) => {
      if (event.key !== 'Enter' || event.isComposing || !preferred) return;
      event.preventDefault();
      event.stopPropagation();
      give(preferred.value);
    });
    const chosen = content.querySelector<HTMLElement>('input:checked, [aria-checked="true"]');
    // The default answer has the focus, so that Enter presses it. After Tab, Enter presses the button that is focused
    // then.
    const focus = chosen ?? buttons[preferred ? answers.indexOf(preferred) : answers.length - 1];
    const close = openSheet({
      kind: 'ask-back',
      head: buildElement('h2', null, title),
      body: [body ? content : null, makeDiv('key-sheet-foot', buttons)],
      ...(focus && { focus }),
      onClose: () => {
        dismissOpen = undefined;
        resolve(answer);
      },
    });
    dismissOpen = close;
  });
}
