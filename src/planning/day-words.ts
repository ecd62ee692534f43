import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, dayNameLong, dayNameShort, todayKey } from '#foundation/dates.ts';

function nearDay(day: DayKey): 'Today' | 'Tomorrow' | undefined {
  const today = todayKey();
  if (day === today) return 'Today';
  return day === addDays(today, 1) ? 'Tomorrow' : undefined;
}

/** Today, Tomorrow, or Wed */
export function shortDayWord(day: DayKey): string {
  return nearDay(day) ?? dayNameShort(day);
}

/** today, tomorrow, or Wed */
export function dayWordInText(day: DayKey): string {
  return nearDay(day)?.toLowerCase() ?? dayNameShort(day);
}

/** Today, Tomorrow, or Wednesday */
export function longDayWord(day: DayKey): string {
  return nearDay(day) ?? dayNameLong(day);
}
