import type { DayKey, Weekday } from '#foundation/basic-types.ts';
import { addDays, addMonths, dayNumber, daysBetween, weekdayOf } from '#foundation/dates.ts';
import {
  endRuleBefore,
  isInLastWeek,
  mapRules,
  monthlyWeekday,
  parseRepeatForm,
  rruleDays,
  withoutCount,
} from './repeat-lines.ts';
import { daysOfRule, expandRecurrence, hasRRule, longestPause, weekStartOf } from './series-days.ts';

// When the lines in this file end on a day, that is a day in the time zone of their series.

/** Which events of a series a change applies to. */
export type SeriesScope = 'this' | 'following' | 'all';

/** A series after one of its events was moved to another day, together with others. */
export interface SeriesMove {
  firstDay: DayKey;
  lines: string[];
  /** By how many days its events moved. */
  days: number;
  /** The only weekday whose events moved, when the others stayed. */
  only?: Weekday;
  /**
   * The weekday that they should have moved to. It is set when the series already has events on that weekday, and
   * therefore stays as it is.
   */
  taken?: Weekday;
  /** Days of the new rule to which none of the events has moved. */
  extraDays?: DayKey[];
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

/** The error for a series that no rule could describe after its move. It may be possible to move one event alone. */
export function cannotMove(canMoveOne = true): Error {
  const advice = canMoveOne ? ' Move this one alone.' : '';
  return new Error(`The other events of this series can’t go along there.${advice}`);
}

/** The lines of a monthly series after one of its events was moved to a day. */
function monthlyOn(lines: readonly string[], to: DayKey): string[] {
  const nth = monthlyWeekday(to);
  const weekdayAs = (before: string) => {
    // Not every month has a fifth one, so this means the last one.
    const isLast = nth.startsWith('5') || (before.startsWith('-1') && isInLastWeek(to));
    return isLast ? `-1${codeOf(to)}` : nth;
  };
  return mapRules(lines, (parts) =>
    parts.map(([key, value]) => {
      if (key === 'BYMONTHDAY') return [key, String(dayNumber(to))];
      return [key, key === 'BYDAY' ? weekdayAs(value) : value];
    }),
  );
}

/**
 * The day of a series that is nearest to a given one; `anchor` is any day of the series. The two can be days apart, as
 * the second Monday and the second Tuesday of a month are.
 */
function nearestOfRule(lines: readonly string[], anchor: DayKey, day: DayKey): DayKey {
  const unit = ruleOf(lines).get('FREQ');
  if (unit !== 'MONTHLY' && unit !== 'YEARLY') return day;
  const distance = (each: DayKey) => Math.abs(daysBetween(each, day));
  const around = daysOfRule(lines, anchor, addDays(day, -longestPause), addDays(day, longestPause));
  return around.sort((a, b) => distance(a) - distance(b))[0] ?? day;
}

/**
 * The day on which the event of a given day continues after a new rule was chosen for its series, whose chosen event
 * moved by some days. None if the series doesn't take place then any more.
 */
export function dayInNewRule(
  lines: readonly string[],
  firstDay: DayKey,
  day: DayKey,
  days: number,
): DayKey | undefined {
  return [day, addDays(day, days)].find((each) => isOnRule(lines, firstDay, each));
}

/** Whether a series that begins on `firstDay` takes place on a day. */
export function isOnRule(lines: readonly string[], firstDay: DayKey, day: DayKey): boolean {
  return expandRecurrence(lines, firstDay, day, day).length > 0;
}

/** The first day of a series from a given day on; `anchor` is any day of the series. */
export function firstOfRule(lines: readonly string[], anchor: DayKey, earliest: DayKey): DayKey {
  const [first] = daysOfRule(lines, anchor, earliest, anchor);
  return first ?? expandRecurrence(lines, anchor, addDays(anchor, longestPause))[0] ?? anchor;
}

/**
 * The day to which the event of a day moves with its series. Undefined if the moved series has none there: not every
 * month has a 31st.
 */
export function movedDay(day: DayKey, { lines, firstDay, days, only }: SeriesMove): DayKey | undefined {
  if (!days || (only !== undefined && weekdayOf(day) !== only)) return day;
  const moved = addDays(day, days);
  const nearest = nearestOfRule(lines, firstDay, moved);
  return Math.abs(daysBetween(moved, nearest)) <= 7 ? nearest : undefined;
}

const longestSeriesMonths = 100 * 12;

/**
 * The days that a rule has too many after only the events of one weekday have moved: these may now come before or after
 * the others for the first or last time.
 */
function extraDaysOf(before: readonly string[], start: DayKey, move: SeriesMove): DayKey[] {
  const { lines, firstDay, days } = move;
  const rule = ruleOf(lines);
  const distance = Math.abs(days) + 14 * (Number(rule.get('INTERVAL')) || 1);
  const isEndless = !rule.has('UNTIL') && !rule.has('COUNT');
  const end = isEndless ? addDays(start, 2 * distance) : addMonths(start, longestSeriesMonths);
  const moved = expandRecurrence(before, start, addDays(end, distance)).map((day) => movedDay(day, move));
  const known = new Set(moved);
  return expandRecurrence(lines, firstDay, end).filter((day) => !known.has(day));
}

/** The day of the last event that a series has after a move. */
function lastAfter(before: readonly string[], start: DayKey, to: DayKey, move: SeriesMove): DayKey {
  const { lines, days, only } = move;
  const moved = expandRecurrence(before, start, addMonths(start, longestSeriesMonths))
    .slice(-rruleDays.length)
    .map((day) => (only === undefined || weekdayOf(day) === only ? addDays(day, days) : day));
  return nearestOfRule(lines, to, moved.sort().at(-1) ?? start);
}

/**
 * Moves a series, which begins on `start`, together with one of its events, which moves from one day to another. If the
 * series is on several weekdays, only the events of the same weekday move, and none if the series is already on the new
 * weekday. The series ends with the same event as before. Throws when no rule that is known here could describe the
 * moved series.
 */
export function moveSeries(lines: readonly string[], start: DayKey, from: DayKey, to: DayKey): SeriesMove {
  const days = daysBetween(from, to);
  if (!days || !hasRRule(lines)) return { firstDay: addDays(start, days), lines: [...lines], days };
  if (parseRepeatForm(lines, from).freq === 'KEEP') {
    throw cannotMove();
  }
  const move = ruleOf(lines).get('FREQ') === 'WEEKLY' ? moveWeekly : moveOthers;
  const moved = move(lines, start, from, to);
  if (moved.taken !== undefined) return moved;
  const rule = ruleOf(lines);
  const hasEnd = rule.has('UNTIL') || rule.has('COUNT');
  const ended = hasEnd ? { ...moved, lines: endingOn(moved, lastAfter(lines, start, to, moved)) } : moved;
  return moved.only === undefined ? ended : { ...ended, extraDays: extraDaysOf(lines, start, ended) };
}

/**
 * The lines of a moved series, changed so that it ends on a given day. It ends in the same way as before: on a day, or
 * after a number of times.
 */
function endingOn({ lines, firstDay }: SeriesMove, last: DayKey): string[] {
  const rule = ruleOf(lines);
  if (rule.has('UNTIL')) {
    const atEnd = expandRecurrence(lines, firstDay, addMonths(last, longestSeriesMonths), last).at(-1);
    return atEnd === last ? lines : endRuleBefore(lines, addDays(last, 1), true);
  }
  // The events that changed their weekday may now come before or after the others, so the number of times can be
  // different.
  const times = String(expandRecurrence(withoutCount(lines), firstDay, last).length);
  return mapRules(lines, (parts) => parts.map(([key, value]) => [key, key === 'COUNT' ? times : value]));
}

function moveOthers(lines: readonly string[], start: DayKey, from: DayKey, to: DayKey): SeriesMove {
  const days = daysBetween(from, to);
  const moved = ruleOf(lines).get('FREQ') === 'MONTHLY' ? monthlyOn(lines, to) : [...lines];
  const [first = start] = expandRecurrence(lines, start, addDays(start, longestPause));
  return { firstDay: nearestOfRule(moved, to, addDays(first, days)), lines: moved, days };
}

/**
 * The weekday on which the weeks of a rule have to begin so that none of some days falls into a week that the rule
 * skips.
 */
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
    return { firstDay: start, lines: [...lines], days: 0, taken: weekdayOf(to) };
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

/** The rules whose days are computed here, by the parts that name these. Other calendars know more rules. */
const countableRules: readonly RegExp[] = [
  /^FREQ=(DAILY|WEEKLY|MONTHLY|YEARLY)$/,
  /^BYDAY=[A-Z,]+;FREQ=WEEKLY$/,
  /^(BYDAY=[^;]+|BYMONTHDAY=-?\d+);FREQ=MONTHLY$/,
  /^BYMONTH=\d+;BYMONTHDAY=\d+;FREQ=YEARLY$/,
];

/** Whether a series falls exactly on the days that are computed here. */
export function isCountable(lines: readonly string[]): boolean {
  const named: string[] = [];
  mapRules(lines, (rule) => {
    for (const [key, value] of rule) if (/^(BY|FREQ)/.test(key)) named.push(`${key}=${value}`);
    return rule;
  });
  const days = named.sort().join(';');
  return countableRules.some((rule) => rule.test(days));
}

/**
 * The lines for the rest of a series, from one of its later days on. If the series was to end after a number of times,
 * the rest ends on the day of the last of them. If its days can't be counted here, it goes on.
 */
export function restOfLines(lines: readonly string[], start: DayKey): string[] {
  if (!ruleOf(lines).has('COUNT')) return [...lines];
  if (!isCountable(lines)) return withoutCount(lines);
  const last = expandRecurrence(lines, start, addMonths(start, longestSeriesMonths)).at(-1) ?? start;
  return endRuleBefore(lines, addDays(last, 1), true);
}
