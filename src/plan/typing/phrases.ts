import type { DayKey, Weekday } from '#foundation/basic-types.ts';
import {
  addDays,
  addMonths,
  dayNumber,
  daysInMonth,
  everyWeekday,
  monthEnd,
  monthStart,
  shortDayNames,
  thisWeekendDay,
  todayKey,
  weekdayOf,
  weekStart,
  weekStartDay,
} from '#foundation/dates.ts';
import type { HabitRecurrence } from '#plan/document/habit-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { RepeatRule } from '#plan/document/task-types.ts';
import { weekdayInMonth, workWeek } from '#plan/tasks/repeat-rules.ts';
import { describeRepeatRule, parseRepeatRule, singleRepeatWords } from '#plan/tasks/repeat-words.ts';
import { ordinalWords, plainWord, weekdayWords } from './phrase-words.ts';
import { possibleDay } from './possible-days.ts';

// The functions here read the end of a list of words, which are in lower case and without a trailing period or comma.
// They return in `n` how many words they have read.

/** A repeat rule as a line can say it. */
export type TypedRepeat = Omit<RepeatRule, 'from'>;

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
export interface LabelledDay {
  date: DayKey;
  label: string;
}

/** A clock time; it is ambiguous where it could mean either half of the day. */
export interface TypedClock {
  hh: number;
  mm: number;
  ambiguous: boolean;
}

// A rule can be read from single words such as "monday", too, which in a line mean a single day.
const saysRepeat = new RegExp(
  String.raw`\b(?:every(?:day)?|each|alternate|once)\b|ly$|^(?:on )?\w+days\b|weekends$|` +
    String.raw`^\w+ (?:${[...weekdayWords.keys()].join('|')}) of (?:the )?month$`,
);
const mostRepeatWords = 10;
// Most lines have nothing of the kind, and are read at every keystroke.
const hintsRepeat = /every|each|alternate|once|ly\b|week|sun|mon|tue|wed|thu|fri|sat/;

/** What the chip of a repeat says: weekdays by their short names, and the words that were typed if they are clear. */
function repeatLabel(rule: TypedRepeat, typed: string): string {
  const plain = singleRepeatWords.get(typed.toLowerCase().replace(/^on /, '')) ?? typed;
  const { n, days = [] } = rule;
  if (n === 1 && days.length > 1 && !/week(?:day|end)$/.test(plain) && days.join() !== workWeek.join()) {
    return `every ${days.map((day) => shortDayNames[day]).join(', ')}`;
  }
  return /^every /i.test(plain) ? plain.replace(/^E/, 'e') : describeRepeatRule(rule).replace(/^E/, 'e');
}

/**
 * A repeat such as "daily", "every 2 weeks", "mon and wed" or "the last day of every month". For a habit, "saturday" is
 * one, too.
 */
export function readRepeatPhrase(
  words: readonly string[],
  today: DayKey = todayKey(),
  forHabit = false,
): RepeatPhrase | null {
  if (!hintsRepeat.test(words.slice(-mostRepeatWords).map(plainWord).join(' '))) return null;
  for (let n = Math.min(words.length, mostRepeatWords); n > 0; n -= 1) {
    const typed = words.slice(-n).join(' ');
    const lowered = typed.toLowerCase();
    // A habit "at the weekend" or "on a sunday" is for all of them.
    const atEach = forHabit
      ? lowered.replace(/^(?:at|on|over) (?:the|an?) (?=\w+(?:day|end)$)/, 'every ')
      : lowered;
    // "Fortnightly on thursdays"
    const text = atEach.replace(/^\w+ly(?= )/, (word) => singleRepeatWords.get(word) ?? word);
    const rule = parseRepeatRule(text, today);
    // "Netflix 12 every month" names a price.
    if (!rule || (rule.dayOfMonth && !/\d(?:st|nd|rd|th)/.test(text))) continue;
    const { from, ...repeat } = rule;
    const { days = [] } = repeat;
    // "Fri-sun", "sat/sun" and "mon tue wed" are once, "mon-fri" and "tue/thu" always.
    const isRun = days.filter((day) => !days.some((next) => next === (day + 1) % 7)).length === 1;
    const isList = days.length > 1 && (!isRun || days.join() === workWeek.join());
    const isClear = isList || (forHabit && days.length > 0);
    if (!isClear && !saysRepeat.test(text)) return null;
    if (words.at(-n - 1)?.toLowerCase() === 'every') return null;
    return { repeat, n, label: repeatLabel(repeat, typed) };
  }
  return null;
}

function lastWords(words: readonly string[]): [last: string, second: string, third: string] {
  return [words.at(-1) ?? '', words.at(-2) ?? '', words.at(-3) ?? ''];
}

const relativeUnits: ReadonlyMap<string, ['days' | 'months', number]> = new Map([
  ['day', ['days', 1]],
  ['week', ['days', 7]],
  ['fortnight', ['days', 14]],
  ['month', ['months', 1]],
  ['year', ['months', 12]],
]);

/** A distance from now such as "in 2h", "in an hour and a half" or "in 3 weeks". */
export function readRelativePhrase(words: readonly string[]): RelativePhrase | null {
  const at = words.lastIndexOf('in');
  const text = words.slice(at + 1).join(' ');
  if (at < 0 || !text) return null;
  const phrase = { n: words.length - at, label: `in ${text}` };
  const minutes = readLength(text);
  if (minutes !== null) return { ...phrase, minutes };
  const [, digits = '', name = ''] = /^(an?|one|\d+) (\w+?)s?$/.exec(text) ?? [];
  const unit = relativeUnits.get(name);
  if (!unit) return null;
  const [measure, size] = unit;
  const amount = (Number(digits) || 1) * size;
  return measure === 'days' ? { ...phrase, days: amount } : { ...phrase, months: amount };
}

/** A clock time such as 5pm, 5.30p, 17:00 or 17h; a bare "5" or "1730" only when read loosely. */
export function readClockTime(word: string, loose: boolean): TypedClock | null {
  // Up to 12h, it is a length.
  const [, hours, hourMinutes = 0] = /^(1[3-9]|2[0-3])h([0-5]\d)?$/i.exec(word) ?? [];
  if (hours) return { hh: Number(hours), mm: Number(hourMinutes), ambiguous: false };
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
  return { hh: hour, mm, ambiguous: hour >= 1 && hour <= 11 && !hourText.startsWith('0') };
}

const clockShifts: ReadonlyMap<string, number> = new Map([
  ['half past', 30],
  ['quarter past', 15],
  ['quarter to', -15],
]);

/** A clock time at the end of a line, such as "at 7pm", "5 p.m.", "half past 6" or "noon". */
export function readClockPhrase(
  words: readonly string[],
  loose = false,
): (TypedClock & { n: number }) | null {
  const [last, second, third] = lastWords(words);
  // "12 noon"
  const n = second === '12' ? 2 : 1;
  if (last === 'noon' || last === 'midday') return { n, hh: 12, mm: 0, ambiguous: false };
  if (last === 'midnight') return { n, hh: 0, mm: 0, ambiguous: false };
  // "At 11 hours" is a time, and "11 hours" a length.
  if (/^(?:[ap]\.?m|o['’]?clock)$/.test(last) || (third === 'at' && /^hours?$/.test(last))) {
    const clock = readClockTime(second + last.replace(/\.|^[oh].*/g, ''), true);
    return clock && { n: 2, ...clock };
  }
  const shift =
    clockShifts.get(`${third} ${second}`) ??
    (/^(?:5|10|20|25)$/.test(third) &&
      // "10 to 12" alone can be hours.
      ((second === 'past' && Number(third)) || (second === 'to' && words.at(-4) === 'at' && -Number(third))));
  if (shift) {
    const clock = readClockTime(last, true);
    if (!clock) return null;
    const minutes = (clock.hh * 60 + clock.mm + shift + 1440) % 1440;
    return { ...clock, n: 3, hh: Math.floor(minutes / 60), mm: minutes % 60 };
  }
  // "At six thirty"
  if (third === 'at' && /^\d\d?$/.test(second) && /^[1-5][05]$/.test(last)) {
    const clock = readClockTime(`${second}:${last}`, true);
    return clock && { ...clock, n: 2 };
  }
  // "Half 6", but not "the second half 6"
  if (second === 'half' && /^\d\d?$/.test(last) && !ordinalWords.has(third)) {
    const clock = readClockTime(last, true);
    return clock && { ...clock, n: 2, mm: 30 };
  }
  // "For 16h" says how long.
  if (second === 'for' && last.endsWith('h')) return null;
  const isOpened = second === 'at' || second === '@' || last.startsWith('@');
  const word = last.replace(/^@/, '');
  const clock = readClockTime(
    isOpened ? word.replace(/^(\d\d?)h(\d\d)?$/, (_, hour, minute = '00') => `${hour}:${minute}`) : word,
    loose || isOpened,
  );
  return clock && { n: 1, ...clock };
}

/** Hours read from the end of a line. They are ambiguous if both ends could be in either half of the day. */
export interface TypedHours extends TypedClock {
  n: number;
  minutes: number;
}

const clockPattern = String.raw`(\d{1,2}(?:[:.]?\d{2})?(?: ?[ap]\.?m?\.?|h)?|noon|midnight)`;
const hoursPattern = new RegExp(
  `(?:^| )((?:from )?${clockPattern}(?: ?[-–] ?| (?:to|until|till?) )${clockPattern})$`,
);
const mostHoursWords = 6;

/** A range of hours such as "2-4pm", "between 2 and 4pm" or "from 10 pm to 2 am"; "9-5" only when read loosely. */
export function readHours(words: readonly string[], loose = false): TypedHours | null {
  const [, phrase = '', ...ends] =
    hoursPattern.exec(
      words
        .slice(-mostHoursWords)
        .join(' ')
        .replace(/\bbetween (\S+) and (\S+)$/, 'from $1 to $2'),
    ) ?? [];
  const [from, to] = ends.map((end, at) =>
    readClockTime(
      end.replace('noon', '12:00').replace('midnight', '0:00').replaceAll(' ', ''),
      loose || at === 0,
    ),
  );
  if (!from || !to) return null;
  // If only one end says am or pm, it decides for both: the range is the shortest one possible. "7:30-20:00" is clear.
  const is24h = /^(?:1[3-9]|2\d)/.test(ends[1] ?? '');
  // In "7pm-12", this is midnight.
  const isOpen = to.ambiguous || /^12(?:[:.]?\d\d)?$/.test(ends[1] ?? '');
  const cycle = !is24h && (from.ambiguous || isOpen) ? 720 : 1440;
  const end = to.hh * 60 + to.mm;
  const minutes = (((end - from.hh * 60 - from.mm) % cycle) + cycle) % cycle;
  const n = phrase.split(' ').length;
  // "8-8"
  if (!minutes) return from.ambiguous && to.ambiguous ? { ...from, ambiguous: false, n, minutes: 720 } : null;
  if (is24h) return { ...from, ambiguous: false, n, minutes };
  if (!from.ambiguous || isOpen) return { ...from, n, minutes };
  const start = (end - minutes + 1440) % 1440;
  return { hh: Math.floor(start / 60), mm: start % 60, ambiguous: false, n, minutes };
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

  const [, which, word = ''] = /^(this|next) (\S+)$/.exec(phrase) ?? [];
  const weekday = phrase === 'next weekend' ? 6 : weekdayWords.get(word);
  if (weekday === undefined) return null;
  const soonest = nextWeekday(weekday, today);
  if (which === 'this') return { date: weekdayOf(today) === weekday ? today : soonest, label: phrase };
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
  if (word === 'eod') return { date: today, label: 'today' };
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

/** A day by its month and number: in the year given, else the next one from today on. */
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
  const date = inYear(thisYear);
  return date && date < today ? inYear(thisYear + 1) : date;
}

const mostShortMinutes = 240;

/** How many minutes a text such as "45m", "1.5 hours", "2 hours and 30 minutes" or "half an hour" stands for. */
export function readDuration(text: string): number | null {
  if (text === 'half an hour') return 30;
  if (text === 'for an hour') return 60;
  const [, quarters] = /^(an?|\d) quarters? of an hour$/.exec(text) ?? [];
  if (quarters) return 15 * (Number(quarters) || 1);
  const plain = text
    .replace(/^an (?=hour and )/, '1 ')
    .replace(/^([2-5])0 ([1-9]) (?=min)/, '$1$2 ')
    .replace(/^(\d+) (hours?) and a half$|^(\d+) and a half (hours?)$/, '$1$3.5 $2$4');
  const [, hours, minutes] =
    /^(\d+) ?(?:h|hrs?|hours?) ?(?:and )?([0-5]\d)$/.exec(plain) ??
    /^(\d+):([0-5]\d) ?(?:h|hrs?|hours?)$/.exec(plain) ??
    /^(\d+) ?(?:h|hrs?|hours?) ?(?:and )?(\d\d?) ?(?:m|mins?|minutes?)$/.exec(plain) ??
    [];
  if (hours) return Number(hours) * 60 + Number(minutes);
  const [, amount = '', unit = ''] =
    /^((?:\d*[.,])?\d+)(h|m)$/.exec(plain) ??
    /^((?:\d*[.,])?\d+) ?(hrs?|hours?|mins?|minutes?)$/.exec(plain) ??
    [];
  const length = unit && unitMinutes(Number(amount.replace(',', '.')), unit);
  // Nobody plans 500 minutes: "swim 500m" means metres.
  if (!length || !Number.isSafeInteger(length) || (unit === 'm' && length > mostShortMinutes)) return null;
  return length;
}

/** The same after words that only a length can follow, as in "in an hour" or "a couple of hours before". */
export function readLength(text: string): number | null {
  return (
    readDuration(text) ?? readDuration(text.replace(/^a couple of /, '2 ').replace(/^(?:an?|one) /, '1 '))
  );
}

const perPeriod =
  /^(?:at least )?(?:(\d\d?)(?: ?x| ?×| times| days| nights| mornings| evenings|(?=\/))|(once|twice))(?: ?\/ ?| an? | per | every | each | )(day|week|month|daily|weekly|monthly)$/;

/** How often a habit is to be done, such as "3 times a week" or "twice a day". */
export function readTimesPerPeriod(text: string): HabitRecurrence | null {
  const [, digits, word, period = ''] = perPeriod.exec(text) ?? [];
  const times = digits ? Number(digits) : word === 'twice' ? 2 : 1;
  if (!period || !times) return null;
  if (/^da/.test(period)) return { kind: 'fixed', days: [...everyWeekday], timesPerDay: times };
  return { kind: 'quota', times, per: period.startsWith('week') ? 'week' : 'month' };
}

/** An amount of hours or minutes in whole minutes. A unit that starts with "h" means hours. */
export function unitMinutes(amount: number, unit: string): number {
  return Math.round(/^h/i.test(unit) ? amount * 60 : amount);
}
