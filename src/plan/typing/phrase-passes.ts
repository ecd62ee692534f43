import type { ClockTime, DayKey, Weekday } from '#foundation/basic-types.ts';
import {
  addDays,
  addMonths,
  clockText,
  durationLabel,
  monthEnd,
  padClock,
  shortDateLabel,
  thisWeekendDay,
  yearIfFar,
} from '#foundation/dates.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import {
  dateFillers,
  dayWordGuards,
  monthWords,
  ordinalWords,
  partsOfDay,
  timeFillers,
  weekdayWords,
} from './phrase-words.ts';
import {
  lastWorkDayOfWeek,
  monthDayDate,
  nextDayOfMonth,
  nthWeekdayOfMonth,
  readClockTime,
  readDayWord,
  readEndOfPhrase,
  readRelativePhrase,
  readRepeatPhrase,
  readThisNextPhrase,
  type TypedClock,
  type TypedRepeat,
  unitMinutes,
} from './phrases.ts';
import { possibleDay } from './possible-days.ts';

/** Something that was understood: the text of its chip, and the words it came from. */
export interface UnderstoodPiece {
  label: string;
  from: string;
}

/** What the phrases of a line are read with. */
export interface PhraseContext {
  readonly plan: PlanDocument;
  readonly today: DayKey;
  /** The present time in minutes after midnight; null when the line is read for another day than today. */
  readonly nowMin: number | null;
  /** Texts that the person wants to keep as words, in lower case. */
  readonly kept: ReadonlySet<string>;
}

/** What has been read so far from the phrases at the end of a line. */
export interface PhraseReading extends PhraseContext {
  /** In the order of the line. */
  pieces: UnderstoodPiece[];
  day: DayKey | null;
  /** The weekday by which the line names its day: "on tuesday". */
  weekday: Weekday | null;
  start: ClockTime | null;
  estimateMin: number | null;
  repeat: TypedRepeat | null;
  /** The half of the day that other words of the line suggest, such as "tonight". */
  half: 'am' | 'pm' | null;
  /** Whether the line names the night of its day, which goes on after midnight: "tonight", "saturday night". */
  isNight: boolean;
  /** A clock time that may still turn out to be in the other half of the day. */
  clock: (TypedClock & { piece: UnderstoodPiece }) | null;
  /** A part of the day, with whether it is today's: "this morning". */
  part: { time: ClockTime; isToday: boolean; piece: UnderstoodPiece } | null;
}

/** The end of the line as one pass sees it; `last`, `second` and `third` are counted from the end. */
interface LineEnd {
  /** In lower case, and without a trailing period or comma. */
  words: readonly string[];
  typed: readonly string[];
  last: string;
  second: string;
  third: string;
}

/** What a pass read: the last `n` words. */
interface FoundPhrase {
  n: number;
  label: string;
  take: (piece: UnderstoodPiece) => void;
  /** Lists of filler words. One word of each list is removed as well if it stands directly before the phrase. */
  fillers?: readonly (readonly string[])[];
}

type PhrasePass = (end: LineEnd, reading: PhraseReading) => FoundPhrase | null;

const dayNumberPattern = /^(\d{1,2})(st|nd|rd|th)?$/;
const amountPattern = /^(?:\d+(?:\.\d+)?|\.\d+)$/;

/** Whether the word at a place names a day, and not a part of a longer name such as "my friday". */
function isDayWord(words: readonly string[], at: number, today: DayKey): boolean {
  return readDayWord(words.at(at) ?? '', today) !== null && !dayWordGuards.has(words.at(at - 1) ?? '');
}

function dayPhrase(
  reading: PhraseReading,
  n: number,
  date: DayKey | null,
  label?: string,
  fillers: readonly string[] = dateFillers,
): FoundPhrase | null {
  if (!date || !possibleDay(date)) return null;
  const take = () => {
    reading.day = date;
  };
  return {
    n,
    label: label ?? shortDateLabel(date) + yearIfFar(date, reading.today),
    take,
    fillers: [fillers],
  };
}

// "2nd tue", "the last friday", "every 2nd tue"
const ordinalWeekday: PhrasePass = ({ typed, last, second, third }, reading) => {
  const weekday = weekdayWords.get(last);
  const ordinal = ordinalWords.get(second);
  const every = third === 'every';
  if (weekday === undefined || !ordinal || (second === 'last' && !every && third !== 'the')) return null;
  const date = nthWeekdayOfMonth(reading.today, weekday, ordinal);
  const repeat: TypedRepeat | null =
    every && !reading.repeat
      ? { unit: 'month', n: 1, fixed: true, monthMode: 'weekday', weekOfMonth: ordinal, weekday }
      : null;
  return {
    n: every ? 3 : 2,
    label: repeat ? `every ${typed.slice(-2).join(' ')}` : shortDateLabel(date),
    take: () => {
      reading.day ??= date;
      reading.repeat ??= repeat;
    },
    fillers: every ? [] : [['the'], dateFillers],
  };
};

// "daily", "every 2 weeks", "mon and wed"
const repeating: PhrasePass = ({ words }, reading) => {
  const phrase = reading.repeat ? null : readRepeatPhrase(words, reading.today);
  if (!phrase) return null;
  const take = () => {
    reading.repeat = phrase.repeat;
  };
  return { n: phrase.n, label: phrase.label, take };
};

// "in 2h", "in 3 weeks"
const relative: PhrasePass = ({ words }, reading) => {
  const phrase = readRelativePhrase(words);
  if (!phrase) return null;
  if (!('minutes' in phrase)) {
    if (reading.day) return null;
    const date =
      'days' in phrase ? addDays(reading.today, phrase.days) : addMonths(reading.today, phrase.months);
    return dayPhrase(reading, phrase.n, date, phrase.label, []);
  }
  if (reading.nowMin === null || reading.start) return null;
  const total = reading.nowMin + phrase.minutes;
  const date = possibleDay(addDays(reading.today, Math.floor(total / 1440)));
  if (!date) return null;
  const start = padClock(total % 1440);
  const take = () => {
    reading.start = start;
    reading.day ??= date;
  };
  return { n: phrase.n, label: `at ${clockText(start)}`, take };
};

// "tomorrow morning", "this evening"
const partOfDay: PhrasePass = ({ words, last, second }, reading) => {
  const part = partsOfDay.get(last);
  const isToday = second === 'this';
  if (!part || reading.day || reading.kept.has(second)) return null;
  if (!isToday && !isDayWord(words, -2, reading.today)) return null;
  const take = (piece: UnderstoodPiece) => {
    if (isToday) reading.day = reading.today;
    reading.half ??= part.half;
    reading.part = { time: part.time, isToday, piece };
    reading.isNight = last === 'night';
  };
  return { n: isToday ? 2 : 1, label: last, take };
};

// "may 5th", "5 may"
const monthAndDay: PhrasePass = ({ last, second }, reading) => {
  const month = monthWords.get(second) ?? monthWords.get(last);
  const day = dayNumberPattern.exec(monthWords.has(second) ? last : second)?.[1];
  if (reading.day || !month || !day) return null;
  return dayPhrase(reading, 2, monthDayDate(month, Number(day), reading.today));
};

// "5/3", "5/3/27"
const numericDate: PhrasePass = ({ last }, reading) => {
  const [, month, day, year] = /^(\d{1,2})\/(\d{1,2})(?:\/(\d{2,4}))?$/.exec(last) ?? [];
  if (reading.day || !month) return null;
  const fullYear = year ? Number(year) + (year.length === 2 ? 2000 : 0) : undefined;
  return dayPhrase(reading, 1, monthDayDate(Number(month), Number(day), reading.today, fullYear));
};

function readClockEnd(
  { words, last, second }: LineEnd,
  today: DayKey,
): { n: number; clock: TypedClock } | null {
  if (last === 'noon' || last === 'midnight') {
    return { n: 1, clock: { hh: last === 'noon' ? 12 : 0, mm: 0, ambiguous: false } };
  }
  if (words.length > 2 && /^[ap]\.?m\.?$/.test(last)) {
    const clock = readClockTime(second + last.replaceAll('.', ''), true);
    return clock && { n: 2, clock };
  }
  const loose =
    second === 'at' ||
    second === '@' ||
    last.startsWith('@') ||
    (/^\d{1,2}$/.test(last) && isDayWord(words, -2, today));
  const clock = readClockTime(last.replace(/^@/, ''), loose);
  return clock && { n: 1, clock };
}

// "at 7pm", "5 p.m.", "noon"
const clockTime: PhrasePass = (end, reading) => {
  const found = reading.start ? null : readClockEnd(end, reading.today);
  if (!found) return null;
  const { hh, mm, ambiguous } = found.clock;
  const start = padClock(hh * 60 + mm);
  const take = (piece: UnderstoodPiece) => {
    reading.start = start;
    if (ambiguous) reading.clock = { hh, mm, ambiguous, piece };
  };
  return { n: found.n, label: `at ${clockText(start)}`, take, fillers: [timeFillers] };
};

// "by the end of the week"
const endOfPeriod: PhrasePass = ({ words }, reading) => {
  const phrase = reading.day ? null : readEndOfPhrase(words);
  if (!phrase) return null;
  const date =
    phrase.unit === 'month' ? monthEnd(reading.today) : lastWorkDayOfWeek(reading.plan, reading.today);
  return dayPhrase(reading, phrase.n, date, `end of ${phrase.unit}`, [...dateFillers, 'at', 'before']);
};

// "on the 1st"
const numberOfMonth: PhrasePass = ({ last, second }, reading) => {
  const [, day, ending] = dayNumberPattern.exec(last) ?? [];
  if (reading.day || second !== 'the' || !ending) return null;
  return dayPhrase(reading, 2, nextDayOfMonth(Number(day), reading.today));
};

// "next friday"; this is more specific than a day word or date after it, and replaces that
const thisOrNext: PhrasePass = ({ last, second }, reading) => {
  const found = readThisNextPhrase(`${second} ${last}`, reading.today);
  return found && dayPhrase(reading, 2, found.date, found.label);
};

const weekendOpeners: ReadonlySet<string> = new Set(['on', 'over', 'at', 'during', 'by', 'for']);

// "weekend", "over the weekend"
const weekend: PhrasePass = ({ last, second, third }, reading) => {
  if (reading.day || last !== 'weekend') return null;
  const date = thisWeekendDay(reading.today);
  if (second === 'the' && weekendOpeners.has(third)) return dayPhrase(reading, 3, date, 'this weekend', []);
  return dayWordGuards.has(second) ? null : dayPhrase(reading, 1, date, 'this weekend');
};

/** Whether the last word ends a list of weekdays, and so does not stand for a single day. */
function endsWeekdayList({ last, second, third }: LineEnd): boolean {
  if (!weekdayWords.has(last)) return false;
  return weekdayWords.has(second) || (['and', '&'].includes(second) && weekdayWords.has(third));
}

// "tomorrow", "tonight", "fri"
const dayWord: PhrasePass = (end, reading) => {
  const { words, last } = end;
  if (reading.day || !isDayWord(words, -1, reading.today) || endsWeekdayList(end)) return null;
  const found = readDayWord(last, reading.today);
  const phrase = found && dayPhrase(reading, 1, found.date, found.label);
  if (!phrase) return null;
  const take = (piece: UnderstoodPiece) => {
    phrase.take(piece);
    reading.weekday = weekdayWords.get(last) ?? null;
    if (last !== 'tonight') return;
    reading.isNight = true;
    reading.half ??= 'pm';
  };
  return { ...phrase, take };
};

function durationPhrase(reading: PhraseReading, n: number, amount: string, unit: string): FoundPhrase | null {
  const minutes = unitMinutes(Number(amount), unit);
  if (!Number.isSafeInteger(minutes)) return null;
  const take = () => {
    reading.estimateMin = minutes;
  };
  return { n, label: durationLabel(minutes), take, fillers: [['for']] };
}

// "for 30m"
const duration: PhrasePass = ({ last, second }, reading) => {
  const [, amount = '', unit = ''] =
    /^(\d+(?:\.\d+)?|\.\d+)(h|hrs?|hours?|m|mins?|minutes?)$/.exec(last) ?? [];
  if (reading.estimateMin !== null || second === 'in' || !unit) return null;
  return durationPhrase(reading, 1, amount, unit);
};

// "for 2 hours"
const durationInWords: PhrasePass = ({ last, second, third }, reading) => {
  if (reading.estimateMin !== null || third === 'in' || !amountPattern.test(second)) return null;
  return /^(mins?|minutes?|hrs?|hours?)$/.test(last) ? durationPhrase(reading, 2, second, last) : null;
};

// The first pass that reads something wins, so that "2nd tue" is read before "tue".
const passes: readonly PhrasePass[] = [
  ordinalWeekday,
  repeating,
  relative,
  partOfDay,
  monthAndDay,
  numericDate,
  clockTime,
  endOfPeriod,
  numberOfMonth,
  thisOrNext,
  weekend,
  dayWord,
  duration,
  durationInWords,
];

const withoutStop = (text: string) => text.toLowerCase().replace(/[.,;]$/, '');

/** The first phrase at the end of a line that is understood. */
export function findPhrase(typed: readonly string[], reading: PhraseReading): FoundPhrase | undefined {
  const words = typed.map(withoutStop);
  const [last = '', second = '', third = ''] = words.slice(-3).reverse();
  const end = { words, typed, last, second, third };
  for (const pass of passes) {
    const found = pass(end, reading);
    if (found && found.n < typed.length) return found;
  }
  return undefined;
}
