import type { ClockTime, DayKey, Weekday } from '#foundation/basic-types.ts';
import { clockText, longDayOrYear } from '#foundation/dates.ts';
import type { RepeatRule } from '#plan/document/task-types.ts';
import { weekdayNames } from '#plan/habits/habit-rules.ts';
import { nearDayWord } from '#plan/planning/day-words.ts';
import { workWeek } from '#plan/tasks/repeat-rules.ts';

const weekend: readonly Weekday[] = [0, 6];

const isWorkWeek = (days: readonly Weekday[]) => days.join() === workWeek.join();
const isWeekend = (days: readonly Weekday[]) => days.join() === weekend.join();

/** Weekdays in words, from Monday on: weekdays, weekends, or Mon, Wed, Sun */
export function dayListText(days: readonly Weekday[]): string {
  if (isWorkWeek(days)) return 'weekdays';
  if (isWeekend(days)) return 'weekends';
  return weekdayNames(days.toSorted((a, b) => ((a + 6) % 7) - ((b + 6) % 7)));
}

/** Weekdays after "every": weekday, weekend, or Mon, Wed */
function eachDayText(days: readonly Weekday[]): string {
  if (isWorkWeek(days)) return 'weekday';
  return isWeekend(days) ? 'weekend' : dayListText(days);
}

/** Every weekday, Every weekend, or Every Mon, Wed */
export const everyDaysText = (days: readonly Weekday[]): string => `Every ${eachDayText(days)}`;

/** How something repeats, as a sentence: Repeats every weekday, Repeats every 2 weeks on Mon, Wed */
export function repeatSentence({ unit, n, days }: Pick<RepeatRule, 'unit' | 'n' | 'days'>): string {
  if (unit === 'week' && days?.length) {
    return `Repeats every ${n === 1 ? eachDayText(days) : `${n} weeks on ${dayListText(days)}`}`;
  }
  return `Repeats every ${n === 1 ? unit : `${n} ${unit}s`}`;
}

/** Today, Tomorrow, or Monday Jan 5th */
export function nearDayText(day: DayKey): string {
  return nearDayWord(day) ?? longDayOrYear(day);
}

/** When something is: Today 9 AM–10 AM, or Monday Jan 5th, all day */
export function dayAndTimeText(day: DayKey, start?: ClockTime | null, end?: ClockTime | null): string {
  if (!start) return `${nearDayText(day)}, all day`;
  return `${nearDayText(day)} ${clockText(start)}${end ? `–${clockText(end)}` : ''}`;
}
