import { endLeftEditing } from '#foundation/ui/fields.ts';
import { noteMarkedText, noteOpener } from '#foundation/ui/focus.ts';
import { standInFor } from '#foundation/ui/focus-after-redraw.ts';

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
 * visible again, the field gets the focus back, or the one that has replaced it in a redraw.
 */
export function leaveFieldWithPage(): void {
  const field = document.activeElement;
  // A rich text is saved by its editor.
  if (!isField(field) || field.isContentEditable) return;
  const identity = noteOpener(field);
  const markText = noteMarkedText(field);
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
    if (!identity || document.activeElement !== document.body) return;
    standInFor(identity)?.focus({ preventScroll: true });
    markText();
  };
  document.addEventListener('visibilitychange', focusAgain, back);
  addEventListener('pageshow', focusAgain, back);
}
