import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, dayNameLong, dayNameShort, todayKey } from '#foundation/dates.ts';

/** Today or Tomorrow, or undefined for other days */
export function nearDayWord(day: DayKey): 'Today' | 'Tomorrow' | undefined {
  const today = todayKey();
  if (day === today) return 'Today';
  return day === addDays(today, 1) ? 'Tomorrow' : undefined;
}

/** Today, Tomorrow, or Wed */
export function shortDayWord(day: DayKey): string {
  return nearDayWord(day) ?? dayNameShort(day);
}

/** today, tomorrow, or Wed */
export function dayWordInText(day: DayKey): string {
  return nearDayWord(day)?.toLowerCase() ?? dayNameShort(day);
}

/** Today, Tomorrow, or Wednesday */
export function longDayWord(day: DayKey): string {
  return nearDayWord(day) ?? dayNameLong(day);
}
