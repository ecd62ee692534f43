import { buildElement } from '#foundation/ui/element.ts';
import { onFieldLeft } from '#foundation/ui/fields.ts';
import { isPressing } from '#foundation/ui/pointer-press.ts';
import { drawNow } from '#foundation/ui/redraw.ts';
import { takeEscape } from '#foundation/ui/windows.ts';
import { afterFocusMoved, isField } from '#shell/typing.ts';

/**
 * Focuses a field as soon as it is on the page, with the caret at its end, unless the person is writing somewhere else.
 */
export function focusDrawnField(field: HTMLInputElement | HTMLTextAreaElement): void {
  queueMicrotask(() => {
    if (isField(document.activeElement)) return;
    field.focus({ preventScroll: true });
    field.setSelectionRange(field.value.length, field.value.length);
  });
}

/** Runs an action when the person has left a field, but not when a redraw has removed the field. */
export function onFocusGone(field: HTMLElement, action: () => void): void {
  const end = () => {
    if (field.isConnected && field !== document.activeElement) action();
  };
  onFieldLeft(field, () => {
    // What is pressed may close the field, and a tap does that without a pause. The redraw waits for the end of the
    // press.
    if (isPressing()) end();
    // This runs before a redraw that was waiting until the person had left the field, and that would remove it first.
    else afterFocusMoved(end);
  });
}

/** Marks a button as the one that opens the field of a place. */
export function opensAddField<Button extends HTMLElement>(button: Button, place: string): Button {
  button.dataset.opens = place;
  return button;
}

/** Focuses the button that opens the field of a place. After the redraw, the button has replaced the field. */
export function focusFieldOpener(place: string): void {
  drawNow();
  document.querySelector<HTMLElement>(`[data-opens="${CSS.escape(place)}"]`)?.focus();
}

/** The text field that replaces a button for adding something by name. */
export interface AddFieldOptions {
  /**
   * The place that the button was marked with by `opensAddField`. When the field is closed by a key, the button gets
   * the focus.
   */
  place: string;
  placeholder: string;
  /** The text from before the last redraw. */
  text: string;
  onType: (text: string) => void;
  /** Called once, with the name to add, or without one if the field was left empty or cancelled. */
  onFinish: (name: string | undefined) => void;
}

/** Builds such a field. Enter and leaving the field add the text, Escape cancels. */
export function renderAddField(options: AddFieldOptions): HTMLInputElement {
  const { place, placeholder, text, onType, onFinish } = options;
  const field = buildElement('input', {
    class: 'cmp-input add-field',
    type: 'text',
    value: text,
    placeholder,
    'aria-label': placeholder,
    autocomplete: 'off',
    enterKeyHint: 'done',
    onInput: () => onType(field.value),
    onKeyDown: (event) => {
      if (event.key !== 'Enter' || event.isComposing) return;
      event.preventDefault();
      finish(true);
    },
  });
  let isOver = false;
  const finish = (adds: boolean) => {
    if (isOver) return;
    isOver = true;
    const isLeftByKey = field === document.activeElement;
    onFinish((adds && field.value.trim()) || undefined);
    if (isLeftByKey) focusFieldOpener(place);
  };
  takeEscape(field, () => {
    finish(false);
    return true;
  });
  onFocusGone(field, () => finish(true));
  focusDrawnField(field);
  return field;
}
