import { addDays, minutesOf, padClock } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import { isOvernight, occurrenceKey, type ZoneOccurrence, type ZoneTime } from './zones.ts';

const day = 24 * 60;
const shortest = 15;
const latestEnd = day - shortest;

/** The full hours of an occurrence, which itself may show only the part on one day. */
function wholeHours({ block, win, from, date, start, end }: ZoneOccurrence): ZoneTime {
  const moved = block.moved?.[win ? occurrenceKey(from, win) : from];
  if (moved) return moved;
  const window = recordById(block.windows, win);
  return window ? { date: from, start: window.start, end: window.end } : { date, start, end };
}

/**
 * When a zone is held after one of its occurrences was moved by some minutes. A zone that runs past midnight moves as a
 * whole. Any other zone stays within its day, and is shortened at either end of it.
 */
export function movedZoneTime(occurrence: ZoneOccurrence, minutes: number): ZoneTime {
  const held = wholeHours(occurrence);
  const start = minutesOf(held.start) + minutes;
  const end = minutesOf(held.end) + minutes;
  if (isOvernight(held)) {
    const clockOf = (minute: number) => padClock((minute + day) % day);
    return { date: addDays(held.date, Math.floor(start / day)), start: clockOf(start), end: clockOf(end) };
  }
  const within = (minute: number, least: number, most: number) =>
    padClock(Math.min(most, Math.max(least, minute)));
  return {
    date: held.date,
    start: within(start, 0, latestEnd - shortest),
    end: within(end, shortest, latestEnd),
  };
}
