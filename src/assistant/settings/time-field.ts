import type { ClockTime } from '#foundation/basic-types.ts';
import { settledField } from '#tasks/settled-field.ts';

/** A field for a time of day that there always is: an emptied one keeps what it had. */
export function timeField(
  name: string,
  time: ClockTime,
  onPick: (time: ClockTime) => void,
): HTMLInputElement {
  const field = settledField('time', time, name, (picked) => {
    if (picked) onPick(picked);
    else field.value = time;
  });
  return field;
}
