import type { DayKey } from '#foundation/basic-types.ts';
import { iconPaths } from '#foundation/ui/icons.ts';
import { pickLabel, type TriButton, triButtons } from '#tasks/tri-buttons.ts';
import { dayTimeLabel, nearDays } from './date-choices.ts';
import { openDatePicker } from './date-picker.ts';

/** Buttons for today, tomorrow or any other day, for items that always have a day. */
export function dayPickBar(day: DayKey, onPick: (day: DayKey) => void): HTMLElement {
  const pick = (picked: DayKey) => {
    if (picked !== day) onPick(picked);
  };
  const near = nearDays.map(
    ({ label, valueNow }): TriButton => ({ label, on: valueNow() === day, run: () => pick(valueNow()) }),
  );
  const isFar = !near.some(({ on }) => on);
  return triButtons('Day', [
    ...near,
    {
      label: isFar ? dayTimeLabel(day) : pickLabel,
      on: isFar,
      ico: iconPaths.today,
      title: 'Pick a day',
      opens: true,
      run: (button) => openDatePicker(button, { date: day }, pick, { dateOnly: true }),
    },
  ]);
}
