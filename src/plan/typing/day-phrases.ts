import type { DayKey } from '#foundation/basic-types.ts';
import {
  addDays,
  addMonths,
  daysBetween,
  monthEnd,
  monthStart,
  shortDateLabel,
  thisWeekendDay,
  weekdayOf,
  weekStart,
  writesMonthFirst,
  yearIfFar,
} from '#foundation/dates.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { monthWords, ordinalWords, weekdayWords } from './phrase-words.ts';
import {
  type LabelledDay,
  lastWorkDayOfWeek,
  monthDayDate,
  nextDayOfMonth,
  nthWeekdayOfMonth,
  readDayWord,
  readEndOfPhrase,
  readRelativePhrase,
  readThisNextPhrase,
} from './phrases.ts';
import { possibleDay } from './possible-days.ts';

// The functions here read a whole text, not its end. It is in lower case and has no periods and commas between words.

/** What a day is counted from, and the plan whose work days make up a week. */
export interface DayContext {
  readonly plan: PlanDocument;
  readonly today: DayKey;
}

type DayReader = (text: string, context: DayContext) => LabelledDay | DayKey | null;

const number = String.raw`(\d{1,2})(?:st|nd|rd|th)?`;
const month = `(${[...monthWords.keys()].join('|')})`;
const year = String.raw`(?: (20\d\d))?`;
const dayThenMonth = new RegExp(`^(?:the )?${number} (?:of )?${month}${year}$`);
const monthThenDay = new RegExp(`^${month} (?:the )?${number}${year}$`);

/** A day such as "5 may", "may 5th" or "the 5th of may 2027". */
export function readMonthDay(text: string, { today }: DayContext): DayKey | null {
  const [, firstDay, firstMonth = '', firstYear] = dayThenMonth.exec(text) ?? [];
  const [, laterMonth = '', laterDay, laterYear] = monthThenDay.exec(text) ?? [];
  const typedYear = firstYear ?? laterYear;
  const typedMonth = monthWords.get(firstMonth || laterMonth);
  if (!typedMonth) return null;
  const date = monthDayDate(
    typedMonth,
    Number(firstDay ?? laterDay),
    today,
    typedYear ? Number(typedYear) : undefined,
  );
  // Papers have dates that are over: "find the receipt of 5 may 2024".
  return date && date >= today ? date : null;
}

/** Whether a day that was typed without its year is likely to be meant for its next time. */
export function isInComingMonths(day: DayKey, today: DayKey): boolean {
  return day >= today && day < addDays(today, 270);
}

// "5/3", "5/3/27", "24/12", "24.12.2026", "2026-12-24"
const numericDate: DayReader = (text, { today }) => {
  // Around the clock
  if (text === '24/7') return null;
  const [, first, second, typedYear] =
    /^(\d{1,2})\/(\d{1,2})(?:\/(\d{2,4}))?$/.exec(text) ??
    /^(\d{1,2})\.(\d{1,2})\.(\d{4})?$/.exec(text) ??
    [];
  const [, isoYear, isoMonth, isoDay] = /^(\d{4})-(\d\d)-(\d\d)$/.exec(text) ?? [];
  if (isoYear) return monthDayDate(Number(isoMonth), Number(isoDay), today, Number(isoYear));
  if (!first) return null;
  const fullYear = typedYear ? Number(typedYear) + (typedYear.length === 2 ? 2000 : 0) : undefined;
  const monthFirst = monthDayDate(Number(first), Number(second), today, fullYear);
  const dayFirst = monthDayDate(Number(second), Number(first), today, fullYear);
  if (text.includes('.')) return dayFirst;
  const dates = (writesMonthFirst() ? [monthFirst, dayFirst] : [dayFirst, monthFirst]).filter(
    (date) => date !== null,
  );
  // Nobody plans for "4/11/2026" in October and means April, nor for "9/11" and means next September.
  return dates.find((date) => (fullYear ? date >= today : isInComingMonths(date, today))) ?? dates[0] ?? null;
};

// "the 1st", "by 5th", "the 15th of next month"
const numberOfMonth: DayReader = (text, { today }) => {
  const [, day, which] =
    /^(?:the|on|by|due) (\d{1,2})(?:st|nd|rd|th)(?: of (the|this|next) month)?$/.exec(text) ?? [];
  if (!day) return null;
  return nextDayOfMonth(Number(day), which === 'next' ? addDays(monthEnd(today), 1) : today);
};

const holidays: ReadonlyMap<string, readonly [month: number, day: number]> = new Map([
  ["valentine's day", [2, 14]],
  ['christmas eve', [12, 24]],
  ['christmas day', [12, 25]],
  ['boxing day', [12, 26]],
  ["new year's eve", [12, 31]],
  ["new year's day", [1, 1]],
]);

// "new years eve"
const holiday: DayReader = (text, { today }) => {
  const name = text.replace(/^xmas/, 'christmas').replace(/(?<=^(?:new year|valentine))['’]?s/, "'s");
  const [month, day] = holidays.get(name) ?? [];
  return month && day ? monthDayDate(month, day, today) : null;
};

const dateReaders: readonly DayReader[] = [readMonthDay, numericDate, numberOfMonth, holiday];

function readDate(text: string, context: DayContext): DayKey | null {
  for (const read of dateReaders) {
    const date = read(text, context);
    if (typeof date === 'string') return date;
  }
  return null;
}

// "fri 16 oct", "friday the 16th"
const weekdayAndDate: DayReader = (text, context) => {
  const [, name = '', rest = ''] = /^(\S+) (.+)$/.exec(text) ?? [];
  const weekday = weekdayWords.get(name);
  if (weekday === undefined) return null;
  // Only one reading of "mon 2/11" is a Monday.
  const readings = [rest, `the ${rest}`, rest.replace(/^(\d+)\/(\d+)$/, '$2/$1')];
  const dates = readings.map((text) => readDate(text, context));
  return dates.find((date) => date && weekdayOf(date) === weekday) ?? null;
};

// "2nd tue", "the last friday", "the first monday of the month"
const ordinalWeekday: DayReader = (text, { today }) => {
  const [, the, nth = '', name = '', month] =
    /^(the )?(\S+) (\S+)( (?:of|in) (?:(?:the|this) )?month)?$/.exec(text) ?? [];
  const weekday = weekdayWords.get(name);
  const ordinal = ordinalWords.get(nth);
  if (weekday === undefined || !ordinal || (nth === 'last' && !the && !month)) return null;
  return nthWeekdayOfMonth(today, weekday, ordinal);
};

// "friday next week", "next week on friday", "friday in 2 weeks"
const weekdayInWeek: DayReader = (text, { today }) => {
  const [, name = '', which = ''] = /^(\S+) (?:of )?((?:next|this) week|in .+ weeks?)$/.exec(text) ?? [];
  const [, whichFirst = '', nameLast = ''] =
    /^((?:next|this) week|in .+ weeks?) (?:on )?(\S+)$/.exec(text) ?? [];
  const weekday = weekdayWords.get(name || nameLast);
  if (weekday === undefined) return null;
  const week = which || whichFirst;
  const relative = readRelativePhrase(week.replace('next week', 'in a week').split(' '));
  if (week !== 'this week' && !(relative && 'days' in relative)) return null;
  const first = weekStart(addDays(today, relative && 'days' in relative ? relative.days : 0));
  const date = addDays(first, (weekday - weekdayOf(first) + 7) % 7);
  return date < today ? null : { date, label: text };
};

// "in 3 weeks", "a week from friday", "the day after tomorrow", "2 days before the 20th"
const relativeDay: DayReader = (text, context) => {
  const fromNow = text
    .replace(/^(.+) from (?:now|today)$/, 'in $1')
    .replace(/^this time next (?=week$|month$)/, 'in a ')
    .replace(/(?<=^in .+)['’]? time$/, '');
  const phrase = readRelativePhrase(fromNow.split(' '));
  if (phrase?.n === fromNow.split(' ').length) {
    if ('minutes' in phrase) return null;
    const { today } = context;
    const date = 'days' in phrase ? addDays(today, phrase.days) : addMonths(today, phrase.months);
    return { date, label: text };
  }
  // "Friday week", "2 weeks on friday", "a week today"
  const inFull = text
    .replace(/^(\S+) (week|fortnight)$/, (_, day, unit) => `${unit === 'week' ? 1 : 2} weeks from ${day}`)
    .replace(/^((?:an?|\d) weeks?) (?:on )?(\S+)$/, '$1 from $2');
  const [, amount = '', unit = '', side, rest = ''] =
    /^(?!days|weeks)(?:(the|an?|\d{1,3}) )?(day|week)s? (after|from|before) (.+)$/.exec(inFull) ?? [];
  // "Spain 2 weeks from 1 aug" and "hire a skip 3 days from friday" begin on that day.
  const isSpan = side === 'from' && (unit === 'day' || /\d/.test(rest));
  const base = rest && !isSpan && readDay(rest, context)?.date;
  if (!base) return null;
  const days = (Number(amount) || 1) * (unit === 'week' ? 7 : 1);
  const date = addDays(base, side === 'before' ? -days : days);
  return date < context.today ? null : { date, label: shortDateLabel(date) };
};

// "the end of the week", "end of november", "end of the year"
const endOfPeriod: DayReader = (text, { plan, today }) => {
  const named = monthWords.get(/^(?:the )?end of (\S+)$/.exec(text)?.[1] ?? '');
  const first = named && monthDayDate(named, 1, monthStart(today));
  if (first) return monthEnd(first);
  if (/^(?:the )?last day of (?:(?:the|this) )?month$/.test(text)) return monthEnd(today);
  if (/^(?:the )?end of (?:(?:the|this) )?year$/.test(text)) return `${today.slice(0, 4)}-12-31`;
  const words = text.split(' ');
  const phrase = readEndOfPhrase(words);
  if (phrase?.n !== words.length) return null;
  const date = phrase.unit === 'month' ? monthEnd(today) : lastWorkDayOfWeek(plan, today);
  return { date, label: `end of ${phrase.unit}` };
};

// "weekend", "over the weekend"
const weekend: DayReader = (text, { today }) =>
  /^(?:(?:on|over|at|during|by|for) (?:the )?)?weekend$/.test(text)
    ? { date: thisWeekendDay(today), label: 'this weekend' }
    : null;

const dayReaders: readonly DayReader[] = [
  (text, { today }) => readDayWord(text.replace(/^(?:in )?the (?=\w+day$)/, ''), today),
  (text, { today }) =>
    readThisNextPhrase(text.replace(/^the (?=next )/, '').replace(/^(?:the|this) coming /, 'this '), today),
  readDate,
  weekdayAndDate,
  ordinalWeekday,
  weekdayInWeek,
  relativeDay,
  endOfPeriod,
  weekend,
];

/** The day that a text names, if it names one and says nothing else. */
export function readDay(text: string, context: DayContext): LabelledDay | null {
  // "Friday EOD"
  const named = text.replace(/ eod$/, '');
  for (const read of dayReaders) {
    const found = read(named, context);
    const { date, label } = typeof found === 'string' ? { date: found, label: undefined } : (found ?? {});
    if (date && possibleDay(date)) {
      return { date, label: label ?? shortDateLabel(date) + yearIfFar(date, context.today) };
    }
  }
  return null;
}

const mostRangeDays = 92;

/** The same date with another number: the month of "20-22 oct" stands only once. Empty if there is no number. */
function withNumber(date: string, day: string): string {
  const number = /^(\d{1,2})(?:st|nd|rd|th|\.)?$/.exec(day)?.[1];
  return number && /\d/.test(date) ? date.replace(/\d+/, number) : '';
}

/** The first and the last day of a text such as "20-22 oct", "from friday to sunday" or "sat and sun". */
export function readDayRange(text: string, context: DayContext): { first: DayKey; last: DayKey } | null {
  const [, daysOfWeek, which] = /^(.+) (this|next) week$/.exec(text) ?? [];
  if (daysOfWeek) {
    const before = which === 'next' ? addDays(weekStart(context.today), 6) : addDays(context.today, -1);
    return readDayRange(daysOfWeek, { ...context, today: before });
  }
  // In "the 3rd to the 10th of may", the month belongs to both.
  const range =
    /^(?:from |starting )?(.+?)(?: ?[-–—] ?| (?:to|until|till|through|thru) )(.+?)( 20\d\d)?$/.exec(
      text.replace(/\bthe (?=.* of )/g, ''),
    );
  const [, from = '', to = '', year = ''] = range ?? /^(.+?)(?: ?[&+/] ?| and )(.+)$/.exec(text) ?? [];
  const dayOf = (day: string, other: string, today: DayKey, inYear = '') =>
    [day, withNumber(other, day)]
      .map((date) => date && readDay(date + inYear, { ...context, today })?.date)
      .find((date) => date);
  if (!to) return null;
  // A year belongs to the last day: "dec 28 - jan 3 2027".
  const end = year && dayOf(to, from, context.today, year);
  const first = dayOf(from, to, end ? addDays(end, -mostRangeDays) : context.today);
  const last = end || (first && dayOf(to, from, first));
  const mostDays = range ? mostRangeDays : 1;
  return first && last && last > first && daysBetween(first, last) <= mostDays ? { first, last } : null;
}
