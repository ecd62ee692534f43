import { buildElement } from '#foundation/ui/element.ts';
import { takeEscape } from '#foundation/ui/floating.ts';
import { drawNow } from '#foundation/ui/following.ts';
import { afterFocusMoved } from '#shell/typing.ts';

type TextField = HTMLInputElement | HTMLTextAreaElement;

const isTextField = (element: Element | null) =>
  element?.matches('input, textarea, select, [contenteditable="true"]') ?? false;

/**
 * Gives a field that was just drawn the focus, with the caret at its end, and holds it there for the moment that the
 * redraw around it takes; unless the person writes somewhere else meanwhile.
 */
export function focusDrawnField(field: TextField): void {
  const take = () => {
    if (!field.isConnected || isTextField(document.activeElement)) return;
    field.focus({ preventScroll: true });
    field.setSelectionRange(field.value.length, field.value.length);
  };
  queueMicrotask(take);
  requestAnimationFrame(take);
  for (const wait of [0, 30, 120, 300]) setTimeout(take, wait);
}

/** Runs an action when the focus has left a field for good, not when a redraw has taken the field away. */
export function onFocusGone(field: HTMLElement, action: () => void): void {
  // Heard before a redraw that has waited for whoever writes here goes on: that would take the field away first.
  field.addEventListener('blur', () =>
    afterFocusMoved(() => {
      if (field.isConnected && field !== document.activeElement) action();
    }),
  );
}

/** Says of a button that it opens the field of a place. */
export function opensAddField<Button extends HTMLElement>(button: Button, place: string): Button {
  button.dataset.opens = place;
  return button;
}

/** Goes on at the button that opens the field of a place, which comes back in place of the field. */
export function focusFieldOpener(place: string): void {
  drawNow();
  document.querySelector<HTMLElement>(`[data-opens="${CSS.escape(place)}"]`)?.focus();
}

/** The open field of a button that adds something by its name. */
export interface AddFieldOptions {
  /** What its button says that it opens: that has the focus again when the field is left by a key. */
  place: string;
  placeholder: string;
  /** What was typed before the last redraw. */
  text: string;
  onType: (text: string) => void;
  /** Called once, with what to add, or nothing when it was left empty or given up. */
  onFinish: (name: string | undefined) => void;
}

/** Makes such a field: Enter and leaving it add what it holds, Escape gives it up. */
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
