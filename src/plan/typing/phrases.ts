import type { DayKey, Weekday } from '#foundation/basic-types.ts';
import {
  addDays,
  addMonths,
  dayNumber,
  daysInMonth,
  monthEnd,
  monthStart,
  shortDayNames,
  thisWeekendDay,
  todayKey,
  weekdayOf,
  weekStart,
  weekStartDay,
} from '#foundation/dates.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { RepeatRule } from '#plan/document/task-types.ts';
import { nextRepeatDate, weekdayInMonth, workWeek } from '#plan/tasks/repeat-rules.ts';
import { weekdayWords } from './phrase-words.ts';
import { possibleDay } from './possible-days.ts';

// The functions here read the end of a list of words, which are in lower case and without a trailing period or comma.
// They return in `n` how many words they have read.

/** The part of a repeat rule that a line can say. */
export type TypedRepeat = Omit<RepeatRule, 'from' | 'until' | 'count'>;

/** A repeat read from the end of a line. */
export interface RepeatPhrase {
  repeat: TypedRepeat;
  n: number;
  label: string;
}

/** A distance from now read from the end of a line. */
export type RelativePhrase = { n: number; label: string } & (
  | { minutes: number }
  | { days: number }
  | { months: number }
);

/** A day with the text of its chip. */
interface LabelledDay {
  date: DayKey;
  label: string;
}

/** A clock time; it is ambiguous where it could mean either half of the day. */
export interface TypedClock {
  hh: number;
  mm: number;
  ambiguous: boolean;
}

const repeatUnits: ReadonlyMap<string, RepeatRule['unit']> = new Map([
  ['day', 'day'],
  ['week', 'week'],
  ['month', 'month'],
  ['year', 'year'],
]);

const singleRepeatWords: ReadonlyMap<string, { repeat: TypedRepeat; label: string }> = new Map([
  ['daily', { repeat: { unit: 'day', n: 1 }, label: 'every day' }],
  ['weekly', { repeat: { unit: 'week', n: 1 }, label: 'every week' }],
  ['monthly', { repeat: { unit: 'month', n: 1 }, label: 'every month' }],
  ['yearly', { repeat: { unit: 'year', n: 1 }, label: 'every year' }],
  ['annually', { repeat: { unit: 'year', n: 1 }, label: 'every year' }],
  ['weekdays', { repeat: { unit: 'week', n: 1, days: [...workWeek] }, label: 'every weekday' }],
  ['biweekly', { repeat: { unit: 'week', n: 2 }, label: 'every 2 weeks' }],
  ['fortnightly', { repeat: { unit: 'week', n: 2 }, label: 'every 2 weeks' }],
]);

function lastWords(words: readonly string[]): [last: string, second: string, third: string] {
  return [words.at(-1) ?? '', words.at(-2) ?? '', words.at(-3) ?? ''];
}

/** The rule that a word stands for after "every". */
function ruleAfterEvery(word: string): TypedRepeat | null {
  const unit = repeatUnits.get(word);
  if (unit) return { unit, n: 1 };
  if (word === 'weekday') return { unit: 'week', n: 1, days: [...workWeek] };
  if (word === 'weekend') return { unit: 'week', n: 1, days: [0, 6] };
  const weekday = weekdayWords.get(word);
  return weekday === undefined ? null : { unit: 'week', n: 1, days: [weekday] };
}

/** "mon, wed and fri", with "every" or "on" in front of it. */
function readWeekdayList(words: readonly string[]): RepeatPhrase | null {
  const found = new Set<Weekday>();
  let start = words.length;
  for (let at = words.length - 1; at >= 0; at -= 1) {
    const joined = start < words.length && ['and', '&'].includes(words[at] ?? '');
    if (joined) at -= 1;
    const weekday = weekdayWords.get(words[at] ?? '');
    if (weekday === undefined) break;
    found.add(weekday);
    start = at;
  }
  if (found.size < 2) return null;
  const days = [...found].sort((a, b) => a - b);
  const introduced = ['every', 'on'].includes(words[start - 1] ?? '');
  return {
    repeat: { unit: 'week', n: 1, days },
    n: words.length - start + (introduced ? 1 : 0),
    label: `every ${days.map((day) => shortDayNames[day]).join(', ')}`,
  };
}

/** A repeat such as "daily", "every 2 weeks" or "mon and wed". */
export function readRepeatPhrase(words: readonly string[], today: DayKey = todayKey()): RepeatPhrase | null {
  const [last, second, third] = lastWords(words);
  const single = singleRepeatWords.get(last);
  if (single && second !== 'every') return { ...single, n: 1 };

  if (second === 'every') {
    const repeat = ruleAfterEvery(last);
    if (repeat) return { repeat, n: 2, label: `every ${last}` };
  }
  if (third === 'every') {
    const other = second === 'other';
    const unit = repeatUnits.get(other ? last : last.replace(/s$/, ''));
    if (unit && (other || /^\d+$/.test(second))) {
      const repeat: TypedRepeat = { unit, n: other ? 2 : Math.max(1, Number(second)) };
      const label = `every ${second} ${last}`;
      return nextRepeatDate(repeat, today) ? { repeat, n: 3, label } : null;
    }
  }
  return readWeekdayList(words);
}

const relativeUnits: ReadonlyMap<string, ['minutes' | 'days' | 'months', number]> = new Map([
  ['minute', ['minutes', 1]],
  ['min', ['minutes', 1]],
  ['hour', ['minutes', 60]],
  ['hr', ['minutes', 60]],
  ['day', ['days', 1]],
  ['week', ['days', 7]],
  ['month', ['months', 1]],
  ['year', ['months', 12]],
]);

/** A distance from now such as "in 2h", "in an hour" or "in 3 weeks". */
export function readRelativePhrase(words: readonly string[]): RelativePhrase | null {
  const [last, second, third] = lastWords(words);
  if (second === 'in') {
    const parts = /^(\d+(?:\.\d+)?|\.\d+)(h|hrs?|m|mins?)$/.exec(last);
    if (!parts) return null;
    return { n: 2, minutes: unitMinutes(Number(parts[1]), parts[2] ?? ''), label: `in ${last}` };
  }
  const unit = relativeUnits.get(last.replace(/s$/, ''));
  const digits = ['a', 'an', 'one'].includes(second) ? '1' : second;
  if (third !== 'in' || !unit || !/^(?:\d+(?:\.\d+)?|\.\d+)$/.test(digits)) return null;
  const amount = Number(digits);
  const [measure, size] = unit;
  const phrase = { n: 3, label: `in ${second} ${last}` };
  if (measure === 'minutes') return { ...phrase, minutes: Math.round(amount * size) };
  if (!Number.isInteger(amount)) return null;
  return measure === 'days' ? { ...phrase, days: amount * size } : { ...phrase, months: amount * size };
}

/** A clock time such as 5pm, 5.30p or 17:00; a bare "5" or "1730" only when read loosely. */
export function readClockTime(word: string, loose: boolean): TypedClock | null {
  const text = word
    .toLowerCase()
    .replace(/\.(?=m\.?$)/, '')
    .replace(/\.$/, '');
  const parts = /^(\d{1,2})(?:([:.]?)(\d{2}))?(?:([ap])m?)?$/.exec(text);
  if (!parts) return null;
  const [, hourText = '', separator, minuteText, half] = parts;
  const hour = Number(hourText);
  const mm = Number(minuteText ?? 0);
  if (hour > 23 || mm > 59) return null;
  if (half) {
    if (hour < 1 || hour > 12) return null;
    return { hh: (hour % 12) + (half === 'p' ? 12 : 0), mm, ambiguous: false };
  }
  if (!loose && separator !== ':') return null;
  return { hh: hour, mm, ambiguous: hour >= 1 && hour <= 12 && !hourText.startsWith('0') };
}

/** The next such weekday after a day, never the day itself. */
export function nextWeekday(weekday: Weekday, from: DayKey = todayKey()): DayKey {
  return addDays(from, (weekday - weekdayOf(from) + 7) % 7 || 7);
}

/** A day such as "this friday", "next week" or "next mon". */
export function readThisNextPhrase(phrase: string, today: DayKey = todayKey()): LabelledDay | null {
  const nextWeek = addDays(weekStart(today), 7);
  if (phrase === 'this weekend') return { date: thisWeekendDay(today), label: phrase };
  if (phrase === 'next week') return { date: nextWeek, label: phrase };
  if (phrase === 'next month') return { date: addDays(monthEnd(today), 1), label: phrase };

  const [which, word = ''] = phrase.split(' ');
  const weekday = phrase === 'next weekend' ? 6 : weekdayWords.get(word);
  if (weekday === undefined) return null;
  const soonest = nextWeekday(weekday, today);
  if (which === 'this') return { date: weekdayOf(today) === weekday ? today : soonest, label: phrase };
  if (which !== 'next') return null;
  return { date: soonest < nextWeek ? addDays(soonest, 7) : soonest, label: phrase };
}

/** "eow", "end of month", "the end of the week". */
export function readEndOfPhrase(words: readonly string[]): { unit: 'week' | 'month'; n: number } | null {
  const last = words.at(-1);
  if (last === 'eom') return { unit: 'month', n: 1 };
  if (last === 'eow') return { unit: 'week', n: 1 };
  if (last !== 'month' && last !== 'week') return null;
  const phrase = /(?:^| )((?:the )?end of (?:the )?\w+)$/.exec(words.slice(-5).join(' '))?.[1];
  return phrase ? { unit: last, n: phrase.split(' ').length } : null;
}

const tomorrowWords: ReadonlySet<string> = new Set(['tomorrow', 'tmr', 'tmrw', 'tmw']);

/** A day that is named by one word: "tonight", "tmr", "friday". */
export function readDayWord(word: string, today: DayKey = todayKey()): LabelledDay | null {
  if (word === 'today' || word === 'tonight') return { date: today, label: word };
  if (tomorrowWords.has(word)) return { date: addDays(today, 1), label: 'tomorrow' };
  const weekday = weekdayWords.get(word);
  return weekday === undefined ? null : { date: nextWeekday(weekday, today), label: word };
}

/** The last day of the week on which the person works; when it has passed, the one of the next week. */
export function lastWorkDayOfWeek(plan: PlanDocument, today: DayKey = todayKey()): DayKey {
  const { workDays } = plan.settings;
  const positions = (workDays?.length ? workDays : workWeek).map((day) => (day - weekStartDay() + 7) % 7);
  const weekday = Math.max(...positions) + weekStartDay();
  return addDays(today, (weekday - weekdayOf(today) + 7) % 7);
}

/** The next day with a number, from today on; months without it are passed over. */
export function nextDayOfMonth(day: number, today: DayKey = todayKey()): DayKey | null {
  if (!Number.isInteger(day) || day < 1 || day > 31) return null;
  for (let ahead = 0; ahead <= 12; ahead += 1) {
    const date = addMonths(today, ahead, day);
    if (dayNumber(date) === day && date >= today) return possibleDay(date);
  }
  return null;
}

/** The next nth weekday of a month, from today on; the fifth is the last one. */
export function nthWeekdayOfMonth(today: DayKey, weekday: Weekday, nth: number): DayKey {
  const date = weekdayInMonth(today, weekday, nth);
  return date >= today ? date : weekdayInMonth(addMonths(monthStart(today), 1), weekday, nth);
}

/** A day by its month and number: in the year given, else the next one from today on. Feb 29 isn’t in every year. */
export function monthDayDate(
  month: number,
  day: number,
  today: DayKey = todayKey(),
  year?: number,
): DayKey | null {
  const inYear = (wanted: number): DayKey | null => {
    const first = `${String(wanted).padStart(4, '0')}-${String(month).padStart(2, '0')}-01`;
    return day <= daysInMonth(first) ? possibleDay(addDays(first, day - 1)) : null;
  };
  if (month < 1 || month > 12 || day < 1 || day > 31) return null;
  if (year !== undefined) return inYear(year);
  const thisYear = Number(today.slice(0, 4));
  for (let wanted = thisYear; wanted <= thisYear + 8; wanted++) {
    const date = inYear(wanted);
    if (date && date >= today) return date;
  }
  return null;
}

/** An amount of hours or minutes in whole minutes. A unit that starts with "h" means hours. */
export function unitMinutes(amount: number, unit: string): number {
  return Math.round(/^h/i.test(unit) ? amount * 60 : amount);
}
