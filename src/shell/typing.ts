const buttonLikeInputs: readonly string[] = ['checkbox', 'radio', 'button', 'submit'];

/** Whether keys pressed in an element are the person's input to it. */
export function isField(element: EventTarget | null): element is HTMLElement {
  return (
    element instanceof HTMLSelectElement ||
    (element instanceof HTMLTextAreaElement && !element.readOnly) ||
    (element instanceof HTMLInputElement && !element.readOnly && !buttonLikeInputs.includes(element.type)) ||
    (element instanceof HTMLElement && element.isContentEditable)
  );
}

/** Whether the person is in the middle of a text that a drawing or a reload would throw away. */
export function typingInProgress(): boolean {
  const focused = document.activeElement;
  if (!isField(focused)) return false;
  if (focused instanceof HTMLInputElement || focused instanceof HTMLTextAreaElement) {
    return focused.value.trim() !== '';
  }
  return focused.isContentEditable;
}

// Whoever looks up from a text field may still be typing.
export const afterTypingMs = 2_000;

let nextLine: { open: () => void; offeredAt: number } | undefined;

/** Lets the next letter begin another line where the one before was added, unless the person does something else first. */
export function offerNextLine(open: () => void): void {
  nextLine = { open, offeredAt: Date.now() };
  addEventListener('pointerdown', () => (nextLine = undefined), { capture: true, once: true });
}

/** Opens the line that a letter is meant for, if one is offered; the letter itself then goes into it. */
export function openNextLine({ key, metaKey, ctrlKey, altKey }: KeyboardEvent): boolean {
  if (!nextLine || metaKey || ctrlKey || altKey || key.length !== 1 || key === ' ') return false;
  const { open, offeredAt } = nextLine;
  nextLine = undefined;
  if (Date.now() - offeredAt > afterTypingMs) return false;
  open();
  return true;
}

let isPageLeaving = false;

/** Runs what the leaving of a field brings once the focus has moved on; at once when the page may be gone by then. */
export function afterFocusMoved(action: () => void): void {
  if (isPageLeaving) action();
  else setTimeout(action);
}

/**
 * Leaves the field that the person is in, because the page is about to: what they typed there is saved as if they had
 * gone on. A page that comes back gives the field the focus again.
 */
export function leaveFieldWithPage(): void {
  const field = document.activeElement;
  // Without the focus on the page the field has been left already; rich text is saved by its editor.
  if (!document.hasFocus() || !isField(field) || field.isContentEditable) return;
  isPageLeaving = true;
  try {
    field.blur();
  } finally {
    isPageLeaving = false;
  }
  const back = new AbortController();
  const focusAgain = () => {
    if (document.visibilityState !== 'visible') return;
    back.abort();
    if (document.activeElement === document.body) field.focus({ preventScroll: true });
  };
  document.addEventListener('visibilitychange', focusAgain, back);
  addEventListener('pageshow', focusAgain, back);
}
