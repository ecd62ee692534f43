import { buildElement } from '#foundation/ui/element.ts';
import { takeEscape } from '#foundation/ui/windows.ts';

/**
 * A date or time field that reports its value when the person has finished: at once if it was chosen in the picker, and
 * on Enter or on leaving the field if it was typed. Browsers fire a change event for every typed digit, and a change
 * usually redraws the field. If `onSet` returns false, the old value is restored.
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
    // An incomplete date has an empty value.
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
      if (isTyping) return;
      // The same key would also press the button that gets the focus.
      event.preventDefault();
      settle();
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

/** A date or time field that always has a value. If it is cleared, the current value comes back. */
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
