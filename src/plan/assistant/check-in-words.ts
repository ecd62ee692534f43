import type { Weekday } from '#foundation/basic-types.ts';
import type { CheckIn } from '#plan/document/habit-types.ts';
import type { AssistantRoutine } from '#plan/document/settings-types.ts';
import { sortedWeekdays, weekdayNames, weekdaysText } from '#plan/habits/habit-rules.ts';

/** The messages of the Assistant with which a check-in can come. */
export const checkInSlots = [
  { id: 'morning', label: 'Morning', hint: 'with everything else in the morning message' },
  { id: 'midday', label: 'Midday', hint: 'with the midday message' },
  { id: 'evening', label: 'Evening', hint: 'with the evening message' },
  { id: 'weekly', label: 'Weekly', hint: 'once a week, in the weekly message' },
  { id: 'own', label: 'On its own', hint: 'its own message, at its own time' },
] as const satisfies readonly { id: CheckIn['slot']; label: string; hint: string }[];

/** When a check-in comes, in words. */
export function checkInSlotText({ slot, at }: Pick<CheckIn, 'slot' | 'at'>): string {
  return slot === 'own' ? `on its own at ${at ?? '18:00'}` : slot;
}

/**
 * On which days a check-in comes, in words. This is empty for a weekly one, which comes on the day of the weekly
 * message.
 */
export function checkInDaysText({ slot, days = [] }: Pick<CheckIn, 'slot' | 'days'>): string {
  if (slot === 'weekly') return '';
  return days.length > 0 ? weekdaysText(days) : 'every day';
}

const workWeek = '1,2,3,4,5';

/** On which days a routine comes, in words. */
export function routineScheduleText({ every, days, day }: AssistantRoutine): string {
  if (every === 'week') return `Every ${weekdayNames([day ?? 0])}`;
  const sorted: readonly Weekday[] = sortedWeekdays(days);
  if (sorted.length === 0 || sorted.length === 7) return 'Every day';
  return sorted.join() === workWeek ? 'Weekdays' : weekdayNames(sorted);
}
