import './weekday-buttons.css';
import type { Weekday } from '#foundation/basic-types.ts';
import { everyWeekday, longDayNames, weekStartDay } from '#foundation/dates.ts';
import { makeButton } from '#foundation/ui/element.ts';

/** The weekdays, beginning with the person's first day of the week. */
export function ownWeekOrder(): Weekday[] {
  return everyWeekday.map((_, index) => everyWeekday[(index + weekStartDay()) % 7] ?? 0);
}

/** A button for each weekday, in the person's own order. `onChange` is called with all chosen days after each press. */
export function weekdayButtons(
  picked: readonly Weekday[],
  onChange: (days: Weekday[]) => void,
): HTMLButtonElement[] {
  return ownWeekOrder().map((weekday) => {
    const name = longDayNames[weekday] ?? '';
    const isOn = picked.includes(weekday);
    const press = () => onChange(isOn ? picked.filter((other) => other !== weekday) : [...picked, weekday]);
    const button = makeButton(isOn ? 'weekday-btn on' : 'weekday-btn', press, name.charAt(0));
    button.ariaLabel = button.title = name;
    button.ariaPressed = String(isOn);
    return button;
  });
}
