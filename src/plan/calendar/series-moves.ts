import type { DayKey, Weekday } from '#foundation/basic-types.ts';
import { addDays, addMonths, daysBetween, weekdayOf } from '#foundation/dates.ts';
import { earlierDay } from './event-form.ts';
import { daysOfRule, expandRecurrence, hasRRule, isKnownRule, weekStartOf } from './recurrence-lines.ts';
import {
  endRuleBefore,
  isInLastWeek,
  mapRules,
  monthlyWeekday,
  parseRepeatForm,
  rruleDays,
  shiftRuleDays,
  withoutCount,
} from './repeat-lines.ts';

// Where the lines here end on a day, it is a day of the zone in which their series takes place.

/** Which events of a series a change is for. */
export type SeriesScope = 'this' | 'following' | 'all';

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

/** The parts of the first rule among some lines. */
function ruleOf(lines: readonly string[]): Map<string, string> {
  const parts = new Map<string, string>();
  mapRules(lines, (rule) => {
    for (const [key, value] of rule) if (!parts.has(key)) parts.set(key, value);
    return rule;
  });
  return parts;
}

const cannotMove = () =>
  new Error('The other events of this series can’t go along there. Move this one alone.');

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

/** The longest time between two events of a rule that is known here, in days: on February 29, every other leap year. */
const longestPause = 8 * 366;

/**
 * The day nearest to another on which a series falls that falls on `anchor`: the second Monday and the second Tuesday of
 * a month may be days apart.
 */
export function nearestOfRule(lines: readonly string[], anchor: DayKey, day: DayKey): DayKey {
  const unit = ruleOf(lines).get('FREQ');
  if (unit !== 'MONTHLY' && unit !== 'YEARLY') return day;
  const distance = (each: DayKey) => Math.abs(daysBetween(each, day));
  const around = daysOfRule(lines, anchor, addDays(day, -longestPause), addDays(day, longestPause));
  return around.sort((a, b) => distance(a) - distance(b))[0] ?? day;
}

/** The first day from another one on, on which a series falls that falls on `anchor`. */
export function firstOfRule(lines: readonly string[], anchor: DayKey, earliest: DayKey): DayKey {
  const [first] = daysOfRule(lines, anchor, earliest, anchor);
  return first ?? expandRecurrence(lines, anchor, addDays(anchor, longestPause))[0] ?? anchor;
}

const longest = 100 * 12;

/** The day of the last event that a series still has after a move. */
function lastAfter(before: readonly string[], start: DayKey, to: DayKey, move: SeriesMove): DayKey {
  const { lines, days, only } = move;
  const moved = expandRecurrence(before, start, addMonths(start, longest))
    .slice(-rruleDays.length)
    .map((day) => (only === undefined || weekdayOf(day) === only ? addDays(day, days) : day));
  return nearestOfRule(lines, to, moved.sort().at(-1) ?? start);
}

/**
 * Takes a series, which begins on a day, along with one of its events: that one is on its new day then. Of a series on
 * several weekdays only those on the same one go along, and none where the series is on the new one too. It ends with the
 * same event as before. Fails when no rule that is known here could say where its events would be.
 */
export function moveSeries(lines: readonly string[], start: DayKey, from: DayKey, to: DayKey): SeriesMove {
  const days = daysBetween(from, to);
  if (!days || !hasRRule(lines)) return { firstDay: addDays(start, days), lines: [...lines], days };
  if (parseRepeatForm(lines, from).freq === 'KEEP') {
    throw cannotMove();
  }
  const move = ruleOf(lines).get('FREQ') === 'WEEKLY' ? moveWeekly : moveOthers;
  const moved = move(lines, start, from, to);
  const rule = ruleOf(lines);
  if (moved.taken !== undefined || !(rule.has('UNTIL') || rule.has('COUNT'))) return moved;
  return { ...moved, lines: endingOn(moved, lastAfter(lines, start, to, moved)) };
}

/** The lines of a moved series, which ends on a day as it ended before: on a day or after a number of times. */
function endingOn({ lines, firstDay }: SeriesMove, last: DayKey): string[] {
  const rule = ruleOf(lines);
  if (rule.has('UNTIL')) {
    const atEnd = expandRecurrence(lines, firstDay, addMonths(last, longest), last).at(-1);
    return atEnd === last ? lines : endRuleBefore(lines, addDays(last, 1), true);
  }
  // A weekday that left the others may have come before them, or after them, for the first time.
  const times = String(expandRecurrence(withoutCount(lines), firstDay, last).length);
  return mapRules(lines, (parts) => parts.map(([key, value]) => [key, key === 'COUNT' ? times : value]));
}

function moveOthers(lines: readonly string[], start: DayKey, from: DayKey, to: DayKey): SeriesMove {
  const days = daysBetween(from, to);
  const moved = ruleOf(lines).get('FREQ') === 'MONTHLY' ? monthlyOn(lines, from, to) : [...lines];
  const [first = start] = expandRecurrence(lines, start, addDays(start, longestPause));
  return { firstDay: nearestOfRule(moved, to, addDays(first, days)), lines: moved, days };
}

/** The weekday on which the weeks of a rule can begin so that some days lie in one of them, when it skips others. */
function weekStartFor(days: readonly DayKey[], period: number, now: Weekday): Weekday | undefined {
  const [one = ''] = days;
  const isIn = (weekStart: Weekday) => {
    const week = addDays(one, -((weekdayOf(one) - weekStart + 7) % 7));
    return days.every((day) => (daysBetween(week, day) + 100 * period) % period < 7);
  };
  return [now, 1, 0, 2, 3, 4, 5, 6].find(isIn);
}

function moveWeekly(lines: readonly string[], start: DayKey, from: DayKey, to: DayKey): SeriesMove {
  const rule = ruleOf(lines);
  const days = daysBetween(from, to);
  const codes = rule.get('BYDAY')?.split(',') ?? [codeOf(start)];
  const isOneOfSeveral = codes.length > 1 && codes.includes(codeOf(from));
  if (isOneOfSeveral && codes.includes(codeOf(to))) {
    return { firstDay: earlierDay(to, start), lines: [...lines], days: 0, taken: weekdayOf(to) };
  }
  const only = isOneOfSeveral ? weekdayOf(from) : undefined;
  const nextOf = (day: DayKey) => (only === undefined || weekdayOf(day) === only ? addDays(day, days) : day);

  const period = 7 * Math.max(1, Number(rule.get('INTERVAL')) || 1);
  // One event on each of its weekdays.
  const firsts = expandRecurrence(lines, start, addDays(start, 2 * period)).slice(0, codes.length);
  const each = daysOfRule(lines, firsts[0] ?? start, from, addDays(from, period - 1)).map(nextOf);
  const weekStart = weekStartFor(each, period, weekStartOf(rule));
  if (weekStart === undefined) throw cannotMove();
  const changes = new Map([
    ...(rule.has('BYDAY')
      ? [['BYDAY', rruleDays.filter((code) => each.map(codeOf).includes(code)).join()]]
      : []),
    ...(weekStart === weekStartOf(rule) ? [] : [['WKST', rruleDays[weekStart] ?? '']]),
  ] as [string, string][]);
  return {
    firstDay: firsts.map(nextOf).sort()[0] ?? addDays(start, days),
    lines: mapRules(lines, (parts) => [...new Map([...parts, ...changes])]),
    days,
    ...(only !== undefined && { only }),
  };
}

/**
 * The lines of the rest of a series, which goes on by itself after a move. One that was to end after a number of times
 * ends with the day of the last of them.
 */
export function restOfSeries(
  before: readonly string[],
  start: DayKey,
  to: DayKey,
  move: SeriesMove,
): string[] {
  const { lines } = move;
  if (!ruleOf(lines).has('COUNT') || !isKnownRule(before)) return lines;
  return endRuleBefore(lines, addDays(lastAfter(before, start, to, move), 1), true);
}
