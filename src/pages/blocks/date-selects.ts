import type { DayKey } from '#foundation/basic-types.ts';
import { localDateOfKey } from '#foundation/dates.ts';
import { makeDiv } from '#foundation/ui/element.ts';
import { selectControl } from '#foundation/ui/setting-rows.ts';
import { dateOfParts, deviceDay } from '#plan/pages/device-days.ts';

const yearsAhead = 30;

const numbers = (from: number, to: number) =>
  Array.from({ length: to - from + 1 }, (_, index) => ({
    id: String(from + index),
    label: String(from + index),
  }));

const months = () =>
  Array.from({ length: 12 }, (_, index) => ({
    id: String(index + 1),
    label: localDateOfKey(dateOfParts(2000, index + 1, 1)).toLocaleDateString(undefined, { month: 'long' }),
  }));

/** Menus for month, day and year, for dates that can be years away. */
export function renderDatePicker(day: DayKey, onPick: (day: DayKey) => void): HTMLElement {
  const [year = 0, month = 0, date = 0] = day.split('-').map(Number);
  const thisYear = Number(deviceDay().slice(0, 4));
  const pick = () => {
    const picked = dateOfParts(Number(yearMenu.value), Number(monthMenu.value), Number(dayMenu.value));
    // The new month may be too short for the chosen day, and then the last day of the month is taken.
    dayMenu.value = String(Number(picked.slice(8)));
    onPick(picked);
  };
  const monthMenu = selectControl('Month', String(month), months(), pick);
  const dayMenu = selectControl('Day', String(date), numbers(1, 31), pick);
  const years = numbers(Math.min(year, thisYear - 1), Math.max(year, thisYear + yearsAhead));
  const yearMenu = selectControl('Year', String(year), years, pick);
  return makeDiv('date-selects', monthMenu, dayMenu, yearMenu);
}
