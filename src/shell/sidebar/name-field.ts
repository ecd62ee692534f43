import { buildElement } from '#foundation/ui/element.ts';
import { onFieldLeft } from '#foundation/ui/fields.ts';
import { afterPointerUp, controls } from '#foundation/ui/pointer-press.ts';
import { writingPlace } from '#foundation/ui/redraw.ts';

/** Options for a field in which an item of the sidebar is named. */
export interface NameFieldOptions {
  value?: string;
  placeholder?: string;
  label: string;
  /**
   * Called once when the field is finished: with the trimmed text after Enter or when the field is left, or with
   * undefined after Escape. If it returns false, the name is refused and the field stays.
   */
  // biome-ignore lint/suspicious/noConfusingVoidType: most callers never refuse a name.
  onDone: (name: string | undefined, isLeft: boolean) => boolean | void;
}

/** Builds a field for a name. It focuses itself and selects its text once it is on the page. */
export function nameField({ value = '', placeholder, label, onDone }: NameFieldOptions): HTMLInputElement {
  // The redraw after that removes the field, which fires `blur`. That must not count as a second answer.
  let isOver = false;
  const finish = (name: string | undefined, isLeft: boolean) => {
    if (isOver) return;
    isOver = true;
    if (onDone(name, isLeft) === false) isOver = false;
  };
  const field = buildElement('input', {
    class: 'side-field',
    type: 'text',
    value,
    placeholder,
    'aria-label': label,
    autocomplete: 'off',
    spellcheck: 'false',
    // Redraws must not remove this field, even while it is empty.
    [writingPlace]: '',
    // A press in the field must not drag the row around it.
    onPointerDown: (event) => event.stopPropagation(),
    onMouseDown: (event) => event.stopPropagation(),
    onKeyDown: (event) => {
      event.stopPropagation();
      if (event.isComposing || (event.key !== 'Enter' && event.key !== 'Escape')) return;
      event.preventDefault();
      finish(event.key === 'Enter' ? field.value.trim() : undefined, false);
    },
  });
  onFieldLeft(field, () => finish(field.value.trim(), true));
  queueMicrotask(() => {
    field.focus();
    // A field that is drawn again while the page is hidden has what the person goes on with when they return.
    if (document.hidden) field.setSelectionRange(field.value.length, field.value.length);
    else field.select();
  });
  return field;
}

/**
 * Opens what was named in a field that is being left, unless that is because the person presses another control or a
 * card: then they get what they have pressed.
 */
export function openUnlessPressing(open: () => void): void {
  let isPressing = false;
  const onClick = ({ target }: Event) => {
    isPressing = target instanceof Element && target.closest(`${controls}, .opens-whole`) !== null;
  };
  window.addEventListener('click', onClick, true);
  afterPointerUp(() => {
    window.removeEventListener('click', onClick, true);
    if (!isPressing) open();
  });
}

/**
 * Builds a field that renames an item. An empty or unchanged name changes nothing. `onClose` is told whether the person
 * has left the field for something else. While the page is hidden, the name is saved and the field stays.
 */
export function renameField(
  name: string,
  label: string,
  onRename: (name: string) => void,
  onClose: (isLeft: boolean) => void,
): HTMLInputElement {
  return nameField({
    value: name,
    label,
    onDone: (typed, isLeft) => {
      if (typed && typed !== name) onRename(typed);
      if (isLeft && document.hidden) return false;
      onClose(isLeft);
      return true;
    },
  });
}
