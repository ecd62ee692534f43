import type { ClockTime } from '#foundation/basic-types.ts';
import { buildElement } from '#foundation/ui/element.ts';

/** A field for a time of day. The time is told once the field is left with another one in it; an emptied field keeps it. */
export function timeField(
  name: string,
  time: ClockTime,
  onPick: (time: ClockTime) => void,
): HTMLInputElement {
  let known = time;
  const field = buildElement('input', {
    class: 'cmp-input',
    type: 'time',
    value: time,
    'aria-label': name,
    onBlur() {
      const picked = field.value || known;
      field.value = picked;
      if (picked === known) return;
      known = picked;
      onPick(picked);
    },
  });
  return field;
}
