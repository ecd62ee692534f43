import { buildElement } from '#foundation/ui/element.ts';
import { takeEscape } from '#foundation/ui/floating.ts';

/**
 * A date or time field that tells its value once the person is done with it: at once when it was picked, and on Enter
 * or on leaving when it was typed. Browsers tell every digit of a date as a change, and what follows a change
 * usually draws the field anew. When `onSet` gives false, the field goes back to the value before.
 */
export function settledField(
  type: 'date' | 'time',
  value: string | null | undefined,
  label: string,
  onSet: (value: string | null) => unknown,
): HTMLInputElement {
  let known = value ?? '';
  let isTyping = false;
  const settle = () => {
    // A date that lacks a part reads as empty.
    if (field.validity.badInput || field.value === known) return;
    const before = known;
    known = field.value;
    if (onSet(known || null) === false) field.value = known = before;
  };
  const field = buildElement('input', {
    class: 'cmp-input',
    type,
    value: known,
    'aria-label': label,
    onPointerDown: () => {
      isTyping = false;
    },
    onKeyDown: (event) => {
      isTyping = event.key !== 'Enter';
      if (!isTyping) settle();
    },
    onChange: () => {
      if (!isTyping) settle();
    },
    onBlur: settle,
  });
  takeEscape(field, () => {
    field.value = known;
    return false;
  });
  return field;
}

/** A date or time field of which there always is a value: an emptied one shows again what holds. */
export function keptField(
  type: 'date' | 'time',
  value: string | null | undefined,
  label: string,
  onPick: (value: string) => void,
): HTMLInputElement {
  return settledField(type, value, label, (picked) => {
    if (!picked) return false;
    onPick(picked);
    return true;
  });
}
