import type { DayKey, Weekday } from '#foundation/basic-types.ts';
import { addDays, addMonths, daysBetween, daysInMonth, monthStart, weekdayOf } from '#foundation/dates.ts';

/** How many days ahead the copies of a repeating event are made. */
export const seriesHorizonDays = 180;

/** In days: a series whose rule is known here never pauses longer. February 29 can take eight years to come back. */
export const longestPause = 8 * 366;

const ruleStart = 'RRULE:';
const maxTurns = 5000;
const weekdayCodes = ['SU', 'MO', 'TU', 'WE', 'TH', 'FR', 'SA'];

/** The parts of the first rule among a series' lines, by name and in upper case; undefined when it has no frequency. */
function readRRule(lines: readonly string[] | undefined): Map<string, string> | undefined {
  const line = lines?.find((each) => each.startsWith(ruleStart));
  if (!line) return undefined;
  const parts = new Map<string, string>();
  for (const part of line.slice(ruleStart.length).toUpperCase().split(';')) {
    const [name = '', value = ''] = part.split('=');
    if (value) parts.set(name.trim(), value.trim());
  }
  return parts.has('FREQ') ? parts : undefined;
}

/** Whether a series' lines hold a rule. */
export function hasRRule(lines: readonly string[] | undefined): boolean {
  return readRRule(lines) !== undefined;
}

interface DayCode {
  weekday: Weekday;
  /** Which one of the month, counted from its end when negative; missing when every one is meant. */
  nth?: number;
}

function readDayCodes(text = ''): DayCode[] {
  return text.split(',').flatMap((code) => {
    const [, nth, name = ''] = /^([+-]?\d)?([A-Z]{2})$/.exec(code.trim()) ?? [];
    const weekday = weekdayCodes.indexOf(name);
    if (weekday < 0) return [];
    return [nth ? { weekday, nth: Number(nth) } : { weekday }];
  });
}

function weekdaysInMonth(month: DayKey, { weekday, nth }: DayCode): DayKey[] {
  const first = addDays(month, (weekday - weekdayOf(month) + 7) % 7);
  const days = [0, 7, 14, 21, 28]
    .map((ahead) => addDays(first, ahead))
    .filter((day) => sameMonth(day, month));
  if (nth === undefined) return days;
  const day = days.at(nth > 0 ? nth - 1 : nth);
  return day && nth !== 0 ? [day] : [];
}

const sameMonth = (one: DayKey, other: DayKey): boolean => one.slice(0, 7) === other.slice(0, 7);

/** The day of a month with a number, which counts from the end if it is negative. None if the month lacks it. */
function dayInMonth(month: DayKey, day: number): DayKey[] {
  const number = day < 0 ? daysInMonth(month) + 1 + day : day;
  return number >= 1 && number <= daysInMonth(month) ? [addDays(month, number - 1)] : [];
}

/**
 * One turn of a rule, such as a week or a month: the days that may fall in it, and the first day that belongs to it.
 */
interface Turn {
  from: DayKey;
  days: DayKey[];
}

type RuleParts = ReadonlyMap<string, string>;

/** How the turns of a frequency are made, and how many days each has at least and at most. */
interface Frequency {
  turnOf(rule: RuleParts, start: DayKey, turn: number): Turn;
  days: readonly [least: number, most: number];
}

const dayOfMonthOf = (day: DayKey): number => Number(day.slice(8));

/** The weekday on which the weeks of a rule begin: Sunday, unless it names another. */
export function weekStartOf(rule: RuleParts): Weekday {
  return Math.max(0, weekdayCodes.indexOf(rule.get('WKST') ?? '')) as Weekday;
}

const frequencies: Readonly<Record<string, Frequency>> = {
  DAILY: {
    turnOf(_rule, start, turn) {
      const day = addDays(start, turn);
      return { from: day, days: [day] };
    },
    days: [1, 1],
  },
  WEEKLY: {
    turnOf(rule, start, turn) {
      const named = readDayCodes(rule.get('BYDAY')).filter((code) => code.nth === undefined);
      const weekdays = new Set(named.length ? named.map((code) => code.weekday) : [weekdayOf(start)]);
      const intoWeek = (weekday: number) => (weekday - weekStartOf(rule) + 7) % 7;
      const from = addDays(start, 7 * turn - intoWeek(weekdayOf(start)));
      const ahead = [...weekdays].map(intoWeek).sort((a, b) => a - b);
      return { from, days: ahead.map((days) => addDays(from, days)) };
    },
    days: [7, 7],
  },
  MONTHLY: {
    turnOf(rule, start, turn) {
      const month = addMonths(monthStart(start), turn);
      const codes = readDayCodes(rule.get('BYDAY'));
      const days = codes.length
        ? [...new Set(codes.flatMap((code) => weekdaysInMonth(month, code)))].sort()
        : dayInMonth(month, Number(rule.get('BYMONTHDAY')) || dayOfMonthOf(start));
      return { from: month, days };
    },
    days: [28, 31],
  },
  YEARLY: {
    turnOf(_rule, start, turn) {
      const month = addMonths(monthStart(start), 12 * turn);
      return { from: `${month.slice(0, 4)}-01-01`, days: dayInMonth(month, dayOfMonthOf(start)) };
    },
    days: [365, 366],
  },
};

/** Whether the days of a series' rule can be computed here. */
function isKnownRule(lines: readonly string[] | undefined): boolean {
  return (readRRule(lines)?.get('FREQ') ?? '') in frequencies;
}

/**
 * The turns of a rule of which `anchor` is one of the days. They begin with the turn that contains `first`, or shortly
 * before it.
 */
function* turnsFrom(rule: RuleParts, anchor: DayKey, first: DayKey): Generator<Turn> {
  const frequency = frequencies[rule.get('FREQ') ?? ''];
  if (!frequency) return;
  const interval = Math.max(1, Math.trunc(Number(rule.get('INTERVAL'))) || 1);
  const away = daysBetween(anchor, first);
  const [least, most] = frequency.days;
  const passed = Math.floor(away / (interval * (away < 0 ? least : most))) - 1;
  for (let turn = passed; turn < passed + maxTurns; turn++) {
    yield frequency.turnOf(rule, anchor, turn * interval);
  }
}

function lastDayOf(rule: RuleParts, end: DayKey): DayKey {
  const [, year, month, day] = /^(\d{4})(\d\d)(\d\d)/.exec(rule.get('UNTIL') ?? '') ?? [];
  const until = `${year}-${month}-${day}`;
  return year && until < end ? until : end;
}

/**
 * The days on which a repeating event falls, from its first day up to an end day. With `from`, only the days from that
 * one on are given.
 */
export function expandRecurrence(
  lines: readonly string[] | undefined,
  start: DayKey,
  end: DayKey,
  from: DayKey = start,
): DayKey[] {
  const rule = readRRule(lines);
  if (!rule || !isKnownRule(lines)) return start <= end && start >= from ? [start] : [];

  const limit = Number(rule.get('COUNT')) || Number.POSITIVE_INFINITY;
  const last = lastDayOf(rule, end);
  const found: DayKey[] = [];
  let times = 0;
  // If the number of events is limited, they have to be counted from the start.
  const first = from < start || Number.isFinite(limit) ? start : from;
  for (const turn of turnsFrom(rule, start, first)) {
    if (turn.from > last) break;
    for (const day of turn.days) {
      if (day < start) continue;
      if (day > last || times >= limit) return found;
      times++;
      if (day >= from) found.push(day);
    }
  }
  return found;
}

/**
 * The days between two others on which a series falls, as if it had neither a beginning nor an end. `anchor` is any day
 * of the series.
 */
export function daysOfRule(
  lines: readonly string[] | undefined,
  anchor: DayKey,
  first: DayKey,
  last: DayKey,
): DayKey[] {
  const found: DayKey[] = [];
  for (const { from, days } of turnsFrom(readRRule(lines) ?? new Map(), anchor, first)) {
    if (from > last) break;
    found.push(...days.filter((day) => day >= first && day <= last));
  }
  return found;
}
