import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, todayKey } from '#foundation/dates.ts';
import { iconPaths } from '#foundation/ui/icons.ts';
import { pickLabel, type TriButton, triButtons } from '#tasks/tri-buttons.ts';
import { dayTimeLabel } from './date-choices.ts';
import { openDatePicker } from './date-picker.ts';

/** Buttons for today, tomorrow or any other day, for items that always have a day. */
export function dayPickBar(day: DayKey, onPick: (day: DayKey) => void): HTMLElement {
  const today = todayKey();
  const near = [
    { label: 'Today', value: today },
    { label: 'Tomorrow', value: addDays(today, 1) },
  ];
  const isFar = !near.some(({ value }) => value === day);
  const pick = (picked: DayKey) => {
    if (picked !== day) onPick(picked);
  };
  return triButtons('Day', [
    ...near.map(({ label, value }): TriButton => ({ label, on: value === day, run: () => pick(value) })),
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
