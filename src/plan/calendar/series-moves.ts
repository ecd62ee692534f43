import type { DayKey, Weekday } from '#foundation/basic-types.ts';
import { addDays, addMonths, daysBetween, weekdayOf } from '#foundation/dates.ts';
import { earlierDay } from './event-form.ts';
import { expandRecurrence } from './recurrence-lines.ts';
import {
  endRuleBefore,
  endRuleLater,
  isInLastWeek,
  mapRules,
  monthlyWeekday,
  rruleDays,
  shiftRuleDays,
  withoutCount,
} from './repeat-lines.ts';

/** A series of which one event went over to another day, and took others along. */
export interface SeriesMove {
  firstDay: DayKey;
  lines: string[];
  /** By how many days its events moved. */
  days: number;
  /** The one weekday whose events moved, when the others stayed. */
  only?: Weekday;
  /** The weekday to which they were to move, when the series is on it already and stays as it is. */
  taken?: Weekday;
}

const codeOf = (day: DayKey) => rruleDays[weekdayOf(day)] ?? '';

/** The weekdays of a weekly rule, where there are several. */
function severalDays(lines: readonly string[]): string[] {
  const [, days = ''] = /^RRULE:(?=.*FREQ=WEEKLY).*BYDAY=([A-Z,]+)/m.exec(lines.join('\n')) ?? [];
  return days.includes(',') ? days.split(',') : [];
}

/** The lines of a monthly series whose event falls on a day from now on. */
function monthlyOn(lines: readonly string[], from: DayKey, to: DayKey): string[] {
  const nth = monthlyWeekday(to);
  const weekdayAs = (before: string) => {
    // Not every month has a fifth one.
    const isLast = nth.startsWith('5') || (before.startsWith('-1') && isInLastWeek(to));
    return isLast ? `-1${codeOf(to)}` : nth;
  };
  return mapRules(shiftRuleDays(lines, from, to), (parts) =>
    parts.map(([key, value]) => [key, key === 'BYDAY' ? weekdayAs(value) : value]),
  );
}

const isOnceAMonth = (lines: readonly string[]) =>
  lines.some((line) => line.includes('FREQ=MONTHLY') && !/BYDAY=[A-Z]/.test(line));

/**
 * The day of the event that a series has near another day, if that is not the day itself: the second Monday and the
 * second Tuesday of a month may be days apart.
 */
function eventNear(lines: readonly string[], day: DayKey): DayKey {
  if (!isOnceAMonth(lines)) return day;
  const everyMonth = mapRules(lines, (parts) => parts.filter(([key]) => /^(?:FREQ|BY)/.test(key)));
  const [near = day] = expandRecurrence(everyMonth, addDays(day, -14), addDays(day, 14));
  return near;
}

const longest = 100 * 12;

/** The last day of a series that has its first event on a day, before and after a move. */
function lastDays(
  before: readonly string[],
  start: DayKey,
  { lines, days, only }: SeriesMove,
): [before: DayKey, after: DayKey] {
  const planned = expandRecurrence(before, start, addMonths(start, longest)).slice(-7);
  const moved = planned.map((day) =>
    only === undefined || weekdayOf(day) === only ? addDays(day, days) : day,
  );
  return [planned.at(-1) ?? start, eventNear(lines, moved.sort().at(-1) ?? start)];
}

/**
 * Takes a series, which has its first event on a day, along with one of its events: that one is on its new day then.
 * Of a series on several weekdays only those on the same one go along, and none where the series is on the new one too.
 * It ends with the same event as before.
 */
export function moveSeries(lines: readonly string[], start: DayKey, from: DayKey, to: DayKey): SeriesMove {
  const move = moveRule(lines, start, from, to);
  if (!move.days || !lines.some((line) => line.includes('UNTIL='))) return move;
  const [last, moved] = lastDays(lines, start, move);
  return { ...move, lines: endRuleLater(move.lines, daysBetween(last, moved)) };
}

function moveRule(lines: readonly string[], start: DayKey, from: DayKey, to: DayKey): SeriesMove {
  const days = daysBetween(from, to);
  const firstDay = addDays(start, days);
  const several = severalDays(lines);
  if (several.includes(codeOf(from))) {
    if (several.includes(codeOf(to))) {
      const stays = { firstDay: earlierDay(to, start), lines: [...lines], days: 0 };
      return days ? { ...stays, taken: weekdayOf(to) } : stays;
    }
    const moved = several.map((code) => (code === codeOf(from) ? codeOf(to) : code));
    const byDay = rruleDays.filter((code) => moved.includes(code)).join();
    const only = weekdayOf(from);
    const [first = firstDay] = expandRecurrence(lines, start, addDays(start, 366))
      .slice(0, several.length)
      .map((day) => (weekdayOf(day) === only ? addDays(day, days) : day))
      .sort();
    const exchanged = mapRules(lines, (parts) =>
      parts.map(([key, value]) => [key, key === 'BYDAY' ? byDay : value]),
    );
    return { firstDay: first, lines: exchanged, days, only };
  }
  if (!days || !isOnceAMonth(lines)) {
    return { firstDay, lines: shiftRuleDays(lines, start, firstDay), days };
  }
  const monthly = monthlyOn(lines, from, to);
  return { firstDay: eventNear(monthly, firstDay), lines: monthly, days };
}

/**
 * The lines of the rest of a series, which goes on by itself after a move. One that was to end after a number of times
 * ends with the day of the last of them, which is `ahead` of the days that its rule names.
 */
export function restOfSeries(
  before: readonly string[],
  start: DayKey,
  move: SeriesMove,
  { ahead, allDay }: { ahead: number; allDay: boolean },
): string[] {
  const { lines } = move;
  const rest = withoutCount(lines);
  if (rest.join() === lines.join()) return rest;
  const [last, moved] = lastDays(before, start, move);
  // What is not understood here is taken for a single event.
  if (last === start) return rest;
  return endRuleBefore(rest, addDays(moved, ahead + 1), allDay);
}
