import { buildElement } from '#foundation/ui/element.ts';
import { writingPlace } from '#foundation/ui/following.ts';

/** A field in which something of the sidebar gets its name. */
export interface NameFieldOptions {
  value?: string;
  placeholder?: string;
  label: string;
  /**
   * Called once: with the trimmed text on Enter and on leaving the field, with nothing on Escape. It gives `false`
   * when the name won't do and the field is to stay.
   */
  // biome-ignore lint/suspicious/noConfusingVoidType: most callers have nothing to refuse.
  onDone: (name: string | undefined, isLeft: boolean) => boolean | void;
}

/** Makes a field for a name. It has the focus, and its text is marked, as soon as it stands in the page. */
export function nameField({ value = '', placeholder, label, onDone }: NameFieldOptions): HTMLInputElement {
  // The redraw that follows takes the field out, which makes it lose the focus: that is not another answer.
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
    // It is there to be written in, also while nothing is.
    [writingPlace]: '',
    // A press in it begins no drag of the row around it.
    onPointerDown: (event) => event.stopPropagation(),
    onMouseDown: (event) => event.stopPropagation(),
    onKeyDown: (event) => {
      event.stopPropagation();
      if (event.isComposing || (event.key !== 'Enter' && event.key !== 'Escape')) return;
      event.preventDefault();
      finish(event.key === 'Enter' ? field.value.trim() : undefined, false);
    },
    onBlur: () => finish(field.value.trim(), true),
  });
  queueMicrotask(() => {
    field.focus();
    field.select();
  });
  return field;
}

/**
 * Makes a field that renames something; a blank or unchanged name stores nothing. `onClose` hears whether the person has
 * gone on to something else.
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
      onClose(isLeft);
    },
  });
}
