import type { ClockTime } from '#foundation/basic-types.ts';
import { isClock12h, padClock } from '#foundation/dates.ts';
import type { PlanSettings } from '#plan/document/settings-types.ts';

export type DayTimeId = 'morning' | 'afternoon' | 'evening';

type DayTimeSettings = Pick<PlanSettings, 'dayTimes' | 'quickTimes'>;

/** The three times of day that a person sets for themselves, in the order of the day. */
export const dayTimeSlots: readonly { id: DayTimeId; label: string; default: ClockTime }[] = [
  { id: 'morning', label: 'Morning', default: '09:00' },
  { id: 'afternoon', label: 'Afternoon', default: '13:00' },
  { id: 'evening', label: 'Evening', default: '18:00' },
];

/** The clock times of morning, afternoon and evening. An invalid stored time is replaced by the default. */
export function dayTimesOf(settings: DayTimeSettings): Record<DayTimeId, ClockTime> {
  const times = { morning: '', afternoon: '', evening: '' };
  for (const slot of dayTimeSlots) {
    const stored = settings.dayTimes?.[slot.id];
    times[slot.id] = stored && /^([01]\d|2[0-3]):[0-5]\d$/.test(stored) ? stored : slot.default;
  }
  return times;
}

// Kept for rules that know a time of day only by its name and have no settings at hand.
let currentDayTimes = dayTimesOf({});

/** Sets the times of day that `dayTimeOf` returns. */
export function applyDayTimes(settings: DayTimeSettings): void {
  currentDayTimes = dayTimesOf(settings);
}

/** The clock time of a time of day, as the person last set it. */
export function dayTimeOf(id: DayTimeId): ClockTime {
  return currentDayTimes[id];
}

/** The two times of day that time pickers offer, in the order of the day. */
export function quickTimeIds(settings: DayTimeSettings): DayTimeId[] {
  const chosen = dayTimeSlots.map(({ id }) => id).filter((id) => settings.quickTimes?.includes(id));
  return chosen.length === 2 ? chosen : ['morning', 'afternoon'];
}

/** The clock times of the two quick times. */
export function quickTimeClocks(settings: DayTimeSettings): ClockTime[] {
  const times = dayTimesOf(settings);
  return quickTimeIds(settings).map((id) => times[id]);
}

/** The two quick times in the order in which they were picked. */
export function storedQuickTimeOrder(settings: DayTimeSettings): DayTimeId[] {
  const ids = quickTimeIds(settings);
  const stored = settings.quickTimes ?? [];
  return ids.every((id) => stored.includes(id))
    ? ids.sort((one, other) => stored.indexOf(one) - stored.indexOf(other))
    : ids;
}

/** The two quick times after one was picked: the older of the two gives way to a new one. */
export function toggleQuickTime(ids: readonly DayTimeId[], picked: DayTimeId): DayTimeId[] {
  return [...ids.filter((id) => id !== picked), picked].slice(-2);
}

/** A clock time written briefly: 9am, 9:30pm, or 09:30 on the 24-hour clock. */
export function shortClock(clock: ClockTime | null | undefined, twelveHours: boolean = isClock12h()): string {
  const parts = /^(\d{1,2}):(\d{2})$/.exec(clock ?? '');
  if (!parts) return clock ?? '';
  const hour = Number(parts[1]);
  const minute = Number(parts[2]);
  if (!twelveHours) return padClock(hour * 60 + minute);
  return `${hour % 12 || 12}${minute ? `:${parts[2]}` : ''}${hour < 12 ? 'am' : 'pm'}`;
}
