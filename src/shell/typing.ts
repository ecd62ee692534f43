import { endLeftEditing } from '#foundation/ui/fields.ts';
import { toastLifetime } from '#foundation/ui/timings.ts';

const buttonLikeInputs: readonly string[] = ['checkbox', 'radio', 'button', 'submit'];

/** Whether an element uses the pressed keys as input. */
export function isField(element: EventTarget | null): element is HTMLElement {
  return (
    element instanceof HTMLSelectElement ||
    (element instanceof HTMLTextAreaElement && !element.readOnly) ||
    (element instanceof HTMLInputElement && !element.readOnly && !buttonLikeInputs.includes(element.type)) ||
    (element instanceof HTMLElement && element.isContentEditable)
  );
}

/** Whether the person is typing a text that a redraw or reload would discard. */
export function typingInProgress(): boolean {
  const focused = document.activeElement;
  if (!isField(focused)) return false;
  if (focused instanceof HTMLInputElement || focused instanceof HTMLTextAreaElement) {
    return focused.value.trim() !== '';
  }
  return focused.isContentEditable;
}

let nextLine: { open: () => void; offeredAt: number } | undefined;

const forgetNextLine = () => {
  nextLine = undefined;
};

const forgetOnEscape = ({ key }: KeyboardEvent) => {
  if (key === 'Escape') forgetNextLine();
};

/**
 * After a line was added, makes the next letter open another line, for as long as a message says that it was added.
 * Escape or a press elsewhere cancels that.
 */
export function offerNextLine(open: () => void): void {
  nextLine = { open, offeredAt: Date.now() };
  addEventListener('pointerdown', forgetNextLine, { capture: true, once: true });
  addEventListener('keydown', forgetOnEscape, { capture: true });
}

/**
 * Opens the next line if that was offered and the letter isn't one of the `shortcuts`. The browser then types the letter
 * into it. Returns whether the letter was used.
 */
export function openNextLine({ key, metaKey, ctrlKey, altKey }: KeyboardEvent, shortcuts: string): boolean {
  if (!nextLine || metaKey || ctrlKey || altKey || key.length !== 1 || key === ' ') return false;
  const { open, offeredAt } = nextLine;
  nextLine = undefined;
  if (shortcuts.includes(key) || Date.now() - offeredAt > toastLifetime) return false;
  open();
  return true;
}

let isPageLeaving = false;

/**
 * Runs an action after the focus has moved on. If the page is being hidden or closed, it runs at once, or `withPage`
 * instead of it.
 */
export function afterFocusMoved(action: () => void, withPage = action): void {
  if (isPageLeaving) withPage();
  else setTimeout(action);
}

/**
 * Leaves the focused field because the page is being hidden or closed, which saves the typed text. If the page becomes
 * visible again, the field gets the focus back.
 */
export function leaveFieldWithPage(): void {
  const field = document.activeElement;
  // A rich text is saved by its editor.
  if (!isField(field) || field.isContentEditable) return;
  isPageLeaving = true;
  try {
    field.blur();
    // If the person had already switched to another window, the field doesn't report that it is left now.
    endLeftEditing();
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
