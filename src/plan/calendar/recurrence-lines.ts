import type { DayKey, Weekday } from '#foundation/basic-types.ts';
import { addDays, addMonths, daysInMonth, monthStart, weekdayOf } from '#foundation/dates.ts';

/** How many days ahead the copies of a repeating event are made. */
export const seriesHorizonDays = 180;

const ruleStart = 'RRULE:';
const maxTurns = 5000;
const weekdayCodes = ['SU', 'MO', 'TU', 'WE', 'TH', 'FR', 'SA'];

/** The parts of the first rule among a series' lines, by name and in upper case; none without a frequency. */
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
  /** Which one of the month, counted from its end when negative; every one when absent. */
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

function dayInMonth(month: DayKey, day: number): DayKey[] {
  return day >= 1 && day <= daysInMonth(month) ? [addDays(month, day - 1)] : [];
}

/** One turn of a rule: the days that may fall in it, and the first day that belongs to it. */
interface Turn {
  from: DayKey;
  days: DayKey[];
}

type Turns = (rule: ReadonlyMap<string, string>, start: DayKey, turn: number) => Turn;

const dayOfMonthOf = (day: DayKey): number => Number(day.slice(8));

const turnsByFrequency: Readonly<Record<string, Turns>> = {
  DAILY(_rule, start, turn) {
    const day = addDays(start, turn);
    return { from: day, days: [day] };
  },
  WEEKLY(rule, start, turn) {
    const named = readDayCodes(rule.get('BYDAY')).filter((code) => code.nth === undefined);
    const weekdays = new Set(named.length ? named.map((code) => code.weekday) : [weekdayOf(start)]);
    const sunday = addDays(start, 7 * turn - weekdayOf(start));
    const days = [...weekdays].sort((a, b) => a - b).map((weekday) => addDays(sunday, weekday));
    return { from: sunday, days };
  },
  MONTHLY(rule, start, turn) {
    const month = addMonths(monthStart(start), turn);
    const codes = readDayCodes(rule.get('BYDAY'));
    const days = codes.length
      ? [...new Set(codes.flatMap((code) => weekdaysInMonth(month, code)))].sort()
      : dayInMonth(month, Number(rule.get('BYMONTHDAY')) || dayOfMonthOf(start));
    return { from: month, days };
  },
  YEARLY(_rule, start, turn) {
    const month = addMonths(monthStart(start), 12 * turn);
    return { from: `${month.slice(0, 4)}-01-01`, days: dayInMonth(month, dayOfMonthOf(start)) };
  },
};

function lastDayOf(rule: ReadonlyMap<string, string>, end: DayKey): DayKey {
  const [, year, month, day] = /^(\d{4})(\d\d)(\d\d)/.exec(rule.get('UNTIL') ?? '') ?? [];
  const until = `${year}-${month}-${day}`;
  return year && until < end ? until : end;
}

/** The days on which a repeating event falls, from its first day up to an end day. */
export function expandRecurrence(lines: readonly string[] | undefined, start: DayKey, end: DayKey): DayKey[] {
  const rule = readRRule(lines);
  const turnOf = turnsByFrequency[rule?.get('FREQ') ?? ''];
  if (!rule || !turnOf) return start <= end ? [start] : [];

  const interval = Math.max(1, Math.trunc(Number(rule.get('INTERVAL'))) || 1);
  const limit = Number(rule.get('COUNT')) || Number.POSITIVE_INFINITY;
  const last = lastDayOf(rule, end);
  const found: DayKey[] = [];
  for (let turn = 0; turn < maxTurns; turn++) {
    const { from, days } = turnOf(rule, start, turn * interval);
    if (from > last) break;
    for (const day of days) {
      if (day < start) continue;
      if (day > last || found.length >= limit) return found;
      found.push(day);
    }
  }
  return found;
}
