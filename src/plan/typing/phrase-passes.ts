import type { ClockTime, DayKey } from '#foundation/basic-types.ts';
import {
  addDays,
  clockRange,
  clockText,
  dateRangeLabel,
  durationLabel,
  minutesOf,
  padClock,
  yearIfFar,
} from '#foundation/dates.ts';
import type { HabitRecurrence } from '#plan/document/habit-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { readDay, readDayRange, readMonthDay } from './day-phrases.ts';
import {
  dayWordGuards,
  monthWords,
  partsOfDay,
  timeOfPart,
  weekdayOfWord,
  weekdayWords,
  yearlyDayWords,
} from './phrase-words.ts';
import {
  readClockPhrase,
  readDuration,
  readHours,
  readRelativePhrase,
  readRepeatPhrase,
  readTimesPerPeriod,
  type TypedClock,
  type TypedRepeat,
} from './phrases.ts';
import { possibleDay } from './possible-days.ts';

/** Something that was understood: the text of its chip, and the words it came from. */
export interface UnderstoodPiece {
  label: string;
  from: string;
}

/** What has been read so far from the phrases at the end of a line. */
export interface PhraseReading {
  readonly plan: PlanDocument;
  readonly today: DayKey;
  /** The present time in minutes after midnight; null when the line is read for another day than today. */
  readonly nowMin: number | null;
  /** What the line names. Only events last several days, and only habits are done so many times a week. */
  readonly kind: 'task' | 'event' | 'habit';
  /** Texts that the person wants to keep as words, in lower case. */
  readonly kept: ReadonlySet<string>;
  /** What the phrases belong to, if they are read apart from it. */
  readonly title?: readonly string[];
  /** In the order of the line. */
  pieces: UnderstoodPiece[];
  day: DayKey | null;
  /** The words that named the day. */
  dayText: string;
  /** The last day of an event of several days. */
  lastDay: DayKey | null;
  allDay: boolean;
  start: ClockTime | null;
  estimateMin: number | null;
  repeat: TypedRepeat | null;
  /** The day from which something repeats. */
  from: DayKey | null;
  until: DayKey | null;
  /** For how many days something goes on. */
  span: number | null;
  timesPerPeriod: HabitRecurrence | null;
  /** The words that say how often. */
  often: string;
  /** The half of the day that other words of the line suggest, such as "tonight". */
  half: 'am' | 'pm' | null;
  /** A clock time that may still turn out to be in the other half of the day, and its length if its end was typed. */
  clock: (TypedClock & { piece: UnderstoodPiece; minutes?: number }) | null;
  /**
   * A part of the day, and of which days: "today" for "this morning", "every" for every day. It has no time if only what
   * the line is about happens then.
   */
  part: { time: ClockTime | null; days: string; piece: UnderstoodPiece } | null;
}

/** The last words of the line as a pass sees them, without the punctuation after them. */
export interface LineEnd {
  /** In lower case, and with small numbers as digits. */
  words: readonly string[];
  typed: readonly string[];
}

/** What a pass read: the last `n` words. */
export interface FoundPhrase {
  n: number;
  /** The text of the chip; the typed words unless given. */
  label?: string;
  take: (piece: UnderstoodPiece) => void;
  /** What can introduce the phrase, and is removed with it. */
  openers?: RegExp;
}

type PhrasePass = (end: LineEnd, reading: PhraseReading) => FoundPhrase | null;

const dateOpener =
  'on|by|due|for|(?:on or )?before|at|no later than|(?:some|any) ?time|at some point|(?:by )?(?:eod|cob)|(?:for )?(?:w/c|week (?:commencing|beginning|of))';
const dateOpeners = new RegExp(`(?:^| )(?:due )?(?:${dateOpener})$`);
// "Call Tom early next week", but "leave early friday" says more than a day.
const periodOpeners = new RegExp(`(?:^| )(?:due )?(?:early|later?|${dateOpener})$`);
const timeOpeners = /(?:^| )(?:due|(?:due )?(?:at|@|by|for|around|about|before|after|from))$/;
const lengthOpeners = /(?:^| )for$/;

/** Reads the longest ending that means something. There is always a word in front of it. */
export function readLongest<T>(
  words: readonly string[],
  read: (text: string) => T | null,
): { n: number; text: string; found: T } | null {
  for (let n = words.length - 1; n > 0; n -= 1) {
    const text = words.slice(-n).join(' ');
    const found = read(text);
    if (found !== null) return { n, text, found };
  }
  return null;
}

/** Whether words before a day make it plain text, as in "one friday", but not in "room one friday". */
function guardsDay(before: readonly string[]): boolean {
  const guard = before.at(-1) ?? '';
  return dayWordGuards.has(guard) && !(guard === 'one' && countedNoun.test(before.at(-2) ?? ''));
}

/** Whether words end in a day, such as "tomorrow", "mondays" or "24 oct". */
export function endsInDay(words: readonly string[], reading: PhraseReading): boolean {
  const word = words.at(-1) ?? '';
  if (guardsDay(words.slice(0, -1)) && !yearlyDayWords.has(words.at(-2) ?? '')) return false;
  return (
    weekdayOfWord(word) !== undefined ||
    readLongest(['', ...words], (text) => readDay(text, reading)) !== null
  );
}

const afterDay = /^(?:at|by|around|about|before|after|from)$/;

/** Whether a phrase of `n` words follows a day or a repetition, as in "friday 7", "by 7" or "friday evening at 7". */
function followsDay(words: readonly string[], n: number, reading: PhraseReading): boolean {
  const before = words.slice(0, -n);
  while (afterDay.test(before.at(-1) ?? '') || partsOfDay.has(before.at(-1) ?? '')) before.pop();
  return endsInDay(before, reading) || readRepeatPhrase(before, reading.today) !== null;
}

// "daily", "every 2 weeks", "mon and wed", "on the last day of every month"
const repeating: PhrasePass = ({ words, typed }, reading) => {
  const phrase = reading.repeat ? null : readRepeatPhrase(typed, reading.today, reading.kind === 'habit');
  if (!phrase || (phrase.n === 1 && dayWordGuards.has(words.at(-2) ?? ''))) return null;
  const { n, label, repeat } = phrase;
  const take = ({ from }: UnderstoodPiece) => {
    Object.assign(reading, { repeat, often: from });
  };
  return { n, label, take, openers: dateOpeners };
};

// "every workday", on the person's own work days
const onWorkDays: PhrasePass = ({ words }, reading) => {
  const phrase = /(?:^| )((?:every|each) work(?:ing)? ?day|on work(?:ing)? ?days)$/.exec(
    words.slice(-3).join(' '),
  )?.[1];
  const { workDays } = reading.plan.settings;
  if (!phrase || reading.repeat || workDays.length === 0) return null;
  const take = ({ from }: UnderstoodPiece) => {
    Object.assign(reading, { repeat: { unit: 'week', n: 1, days: [...workDays] }, often: from });
  };
  return { n: phrase.split(' ').length, take };
};

// "every june 5"
const yearly: PhrasePass = ({ words }, reading) => {
  if (reading.repeat || reading.day) return null;
  const phrase = readLongest(words, (text) =>
    text.startsWith('every ') ? readMonthDay(text.slice('every '.length), reading) : null,
  );
  if (!phrase) return null;
  const take = () => {
    Object.assign(reading, { day: phrase.found, repeat: { unit: 'year', n: 1 } });
  };
  return { n: phrase.n, take };
};

// "3 times a week"
const timesPerPeriod: PhrasePass = ({ words }, reading) => {
  const phrase = reading.kind === 'habit' ? readLongest(words, readTimesPerPeriod) : null;
  if (!phrase) return null;
  const take = ({ from }: UnderstoodPiece) => {
    Object.assign(reading, { timesPerPeriod: phrase.found, often: from });
  };
  return { n: phrase.n, take };
};

const repeatWords =
  /\b(?:every|each|alternate|(?:dai|(?:bi)?week|fortnight|month|quarter|year|annual)ly|\w+days|weekends)\b/;

// "until 24 dec", "starting next monday", "for 10 days": how long an event lasts, or how long a repeat goes on, which
// stands before it
const limit: PhrasePass = ({ words }, reading) => {
  const isRepeated = repeatWords.test(words.join(' '));
  const phrase = readLongest(words, (text) => {
    const [, opener, rest = ''] =
      /^(until|till|til|starting|beginning|from|for) (?:on |from )?(.+)$/.exec(text) ?? [];
    if (opener === 'for') {
      const [, amount = '', unit = ''] = /^(an?|\d{1,2}) (day|week)s?$/.exec(rest) ?? [];
      const span = (Number(amount) || 1) * (unit === 'week' ? 7 : 1);
      return unit && (isRepeated || reading.kind === 'event') ? { span } : null;
    }
    const isEnd = /^(?:unti?l|til)/.test(opener ?? '');
    // "Winter break until 7 january"
    if (!opener || !(isRepeated || (isEnd && reading.kind === 'event'))) return null;
    // "Starting april"
    const date = readDay(monthWords.has(rest) && !isEnd ? `1 ${rest}` : rest, reading)?.date;
    return date ? (isEnd ? { until: date } : { from: date }) : null;
  });
  return phrase && { n: phrase.n, take: () => Object.assign(reading, phrase.found) };
};

/** Whether a date such as "feb 10" begins with the month of another one: "1st feb 10 till 12", "1-5 feb, 17 Oak Ave". */
function splitsDate(date: string, before = ''): boolean {
  return monthWords.has(date.split(' ', 1)[0] ?? '') && /^\d[\d-]*(?:st|nd|rd|th)?$/.test(before);
}

// "20-22 oct", "from friday to sunday", and after a repeat "from 4 nov until 16 dec"
const dayRange: PhrasePass = ({ words }, reading) => {
  if (reading.day || reading.kind === 'habit') return null;
  const phrase = readLongest(words, (text) => readDayRange(text, reading));
  if (!phrase) return null;
  const before = words.slice(0, -phrase.n);
  if (splitsDate(phrase.text, before.at(-1))) return null;
  // "Mon-fri" comes every week, unless it is an event without a time.
  const hasTime = Boolean(reading.start ?? readClockPhrase(before) ?? readHours(before, true));
  if ((hasTime || reading.kind !== 'event') && readRepeatPhrase(words, reading.today)) return null;
  const { first: day, last: lastDay } = phrase.found;
  const isRepeated = repeatWords.test(before.join(' '));
  const take = () => {
    Object.assign(
      reading,
      isRepeated ? { from: day, until: lastDay } : { day, lastDay, dayText: phrase.text },
    );
  };
  return {
    n: phrase.n,
    label: dateRangeLabel(day, lastDay) + yearIfFar(lastDay, reading.today),
    take,
    openers: dateOpeners,
  };
};

// "all day"
const allDay: PhrasePass = ({ words }, reading) => {
  const [, phrase] = /(?:^| )(all[ -]day)$/.exec(words.slice(-2).join(' ')) ?? [];
  if (!phrase || reading.kind !== 'event') return null;
  const take = () => {
    reading.allDay = true;
  };
  return { n: phrase.split(' ').length, take };
};

// "in 2h"
const inSomeTime: PhrasePass = ({ words }, reading) => {
  const phrase = readRelativePhrase(words);
  if (!phrase || !('minutes' in phrase) || reading.nowMin === null || reading.start) return null;
  // "Run 5k in 25 min" says how fast, "check bed 3 in 20 min" doesn't.
  const isAmount = /^\d|^(?:km|miles?|laps|pages)$/.test(words.at(-phrase.n - 1) ?? '');
  if (isAmount && !countedNoun.test(words.at(-phrase.n - 2) ?? '')) return null;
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

// "tomorrow morning", "this evening", "every night", "at 7 in the morning"
const partOfDay: PhrasePass = ({ words }, reading) => {
  const part = partsOfDay.get(words.at(-1) ?? '');
  const [, opener = ''] = /(?:^| )(this|every|each|in the|at) \w+$/.exec(words.slice(-3).join(' ')) ?? [];
  const isAnyDay = opener === 'in the' || opener === 'at';
  if (!part || reading.part || (reading.day && !isAnyDay)) return null;
  const n = opener ? opener.split(' ').length + 1 : 1;
  const before = words.at(-n - 1) ?? '';
  // In "jan 9 7 am", it belongs to the number.
  if (/^[ap]m$/.test(words.at(-1) ?? '') && /\d$/.test(before)) return null;
  const isToday = opener === 'this';
  const isDaily = opener === 'every' || opener === 'each';
  if (isDaily && reading.repeat) return null;
  // "Remind me in the morning" means the next one.
  const isNext = isAnyDay && reading.title !== undefined && !reading.day;
  const time = timeOfPart(part, reading.plan);
  const isOver = reading.nowMin === null || reading.nowMin >= minutesOf(time);
  if (!isToday && !isDaily) {
    const isClear = isAnyDay && (reading.day !== null || readClockPhrase(words.slice(0, -n), true) !== null);
    if (reading.kept.has(before) || !(isNext || isClear || followsDay(words, n, reading))) return null;
  }
  const take = (piece: UnderstoodPiece) => {
    if (isToday) reading.day = reading.today;
    if (isNext) reading.day = isOver ? addDays(reading.today, 1) : reading.today;
    if (isDaily) Object.assign(reading, { repeat: { unit: 'day', n: 1 }, often: piece.from });
    reading.half ??= part.half;
    const next = isOver ? 'tomorrow' : 'today';
    reading.part = {
      time,
      days: isToday ? 'today' : isDaily ? 'every' : isNext ? next : '',
      piece,
    };
  };
  return { n, label: words.at(-1) ?? '', take };
};

/** Whether something comes on a range of weekdays, such as "mon-fri". */
export function isWeekRange({ often }: PhraseReading): boolean {
  return /^\w+(?: ?[-–] ?| to )\w+$/.test(often);
}

// "Read pages 3-5 tonight", "week 3"
const numberedThings =
  '(?:ch|p|pp|q|qq|no|number|page|chapter|part|section|verse|question|exercise|step|item|unit|lesson|exam|paper|stage|level|' +
  'grade|class|group|year|yr|week|day|period|(?:bed)?room|flat|floor|bay|bed|ward|table|tap|pump|platform|gate|round|game|match|episode|size|set|module|court|x)s?\\.?';
const countedNoun = new RegExp(`^${numberedThings}$`);

// "2-4pm", "from 10 pm to 2 am"
const hours: PhrasePass = ({ words }, reading) => {
  if (reading.start) return null;
  const clear = readHours(words);
  const found = clear ?? readHours(words, true);
  // "At ten to nine"
  if (!found || /(?:^| )at (?:5|10|20|25) to \S+$/.test(words.slice(-4).join(' '))) return null;
  const { n, minutes, ...clock } = found;
  // "3-5" can be anything, but next to a day it is a time. "Leeds 3-2" is a score.
  const isOpened = /^(?:from|between)$/.test(words.at(-n) ?? '');
  const isTime = isOpened || (minutes < 660 && !countedNoun.test(words.at(-n - 1) ?? ''));
  const isBeforeDay = (reading.day !== null && isTime) || isWeekRange(reading);
  if (!clear && reading.kind !== 'event' && !isBeforeDay && !followsDay(words, n, reading)) return null;
  const from = clock.hh * 60 + clock.mm;
  const take = (piece: UnderstoodPiece) => {
    reading.start = padClock(from);
    reading.estimateMin ??= minutes;
    if (clock.ambiguous) reading.clock = { ...clock, piece, minutes };
  };
  const label = clockRange(padClock(from), padClock((from + minutes) % 1440));
  return { n, label, take, openers: timeOpeners };
};

/** Words after which a number is no time: "party for 8", "Tom turns 9", "week 3". */
export const numbered = new RegExp(`^(?:for|with|w/?|and|turn(?:s|ing)|is|aged?|${numberedThings})$`);

// "Pay the milkman 8.50 friday", "release 2.10", "bake at 180", "pick up Ella 3.15, Max 3.45 tomorrow"
const namesNumbers =
  /\b(?:pay|owe|send|transfer|give|lend|refund|charge|budget|buy|sell|get \d+|release|version|deploy|upgrade|bake|roast|oven)\b|\d\.\d\d .*\d\.\d\d$/;

// "at 7pm", "5 p.m.", "noon", "quarter past 5"
const clockTime: PhrasePass = ({ words, typed }, reading) => {
  if (reading.start) return null;
  const last = words.at(-1) ?? '';
  if (last === 'sharp' || last === 'onwards') {
    const found = clockTime({ words: words.slice(0, -1), typed: typed.slice(0, -1) }, reading);
    return found && { ...found, n: found.n + 1 };
  }
  const canBeOther = /^(?:\d+\.\d\d|\d{3})$/.test(last) && namesNumbers.test(words.join(' '));
  if (canBeOther && !followsDay(words, 1, reading)) return null;
  // "Tomorrow 5", "tomorrow after 5", "by 5 tomorrow"
  const isNumber = /^(?:\d{1,2}(?:\.\d\d)?|0\d{3})$/.test(last);
  const isOpened = afterDay.test(words.at(-2) ?? '');
  // "Train 0745 friday". "Cinema 8 friday" is a time, too, but "pay Jo 8 friday" isn't.
  // So is "gym 6 tomorrow morning".
  const canBeHour = reading.part !== null || (reading.kind === 'event' && /^(?:[6-9]|1[0-2])$/.test(last));
  const isHour = canBeHour && !numbered.test(words.at(-2) ?? '');
  // In "paper 2 11 june", the 2 belongs to the name.
  const isWritten =
    /^0\d{3}$/.test(last) ||
    /ish$/i.test(typed.at(-1) ?? '') ||
    last.includes('.') ||
    (isHour && !/^\d/.test(reading.dayText));
  const isBeforeDay = (reading.day !== null || reading.repeat !== null) && (isOpened || isWritten);
  const isLoose =
    isNumber &&
    (isBeforeDay ||
      ((isOpened || last.includes('.')) && reading.title !== undefined) ||
      (reading.kind === 'event' && last.includes('.')) ||
      followsDay(words, 1, reading));
  const found = readClockPhrase(words, isLoose);
  // "Catch the 8:52", "dinner 7 for 7.30"
  if (!found || /(?:^| )(?:the|\d\d? for)$/.test(words.slice(-found.n - 2, -found.n).join(' '))) return null;
  const { n, hh, mm, ambiguous } = found;
  // "By midnight" and "friday midnight" are the end of that day.
  const before = words.slice(0, words.at(-2) === 'at' ? -2 : -1);
  const endsDay =
    last === 'midnight' &&
    (reading.day !== null || /^(?:due|by|before)$/.test(before.at(-1) ?? '') || endsInDay(before, reading));
  const start = endsDay ? '23:59' : padClock(hh * 60 + mm);
  const take = (piece: UnderstoodPiece) => {
    reading.start = start;
    if (ambiguous) reading.clock = { hh, mm, ambiguous, piece };
  };
  return { n, label: `at ${clockText(start)}`, take, openers: timeOpeners };
};

// "Plan tomorrow" is not meant for tomorrow, and neither is "tell Bob I can't make tuesday".
const takesDay = new RegExp(
  "(?:^|\\b(?:to|and|or|please|can|can['’]?t|cannot|could) )" +
    '(?:plan|swap|switch|move|cancel|change|cover|confirm|discuss|prepare|skip|make|manage|rebook|reschedule)$|' +
    "\\bcan(?:['’]?t|not)? do$",
);

// "Clean the gutters next dry weekend" is for a day that nobody knows yet.
const dependsOn =
  /(?:^| )(?:next|first) (?:dry|sunny|warm|fine|nice|clear|free|spare|quiet|empty|available|possible)$/;

// "tomorrow", "next friday", "may 5th", "in 3 weeks"
const day: PhrasePass = ({ words }, reading) => {
  const last = words.at(-1) ?? '';
  // "Bank 18.01 11:00", "pay the bill on 18.01 at 11h"
  const canBeDate = reading.start !== null && /^\d\d\.\d\d$/.test(last);
  const isDate = canBeDate && (words.at(-2) === 'on' || !namesNumbers.test(words.join(' ')));
  const phrase = readLongest(
    isDate ? [...words.slice(0, -1), `${last}.`] : words,
    // "Dentist 14th 3pm"
    (text) => readDay(reading.start && /^\d\d?(?:st|nd|rd|th)$/.test(text) ? `the ${text}` : text, reading),
  );
  if (!phrase || dependsOn.test(words.slice(0, -phrase.n).join(' '))) return null;
  const { n, text, found } = phrase;
  const before = words.at(-n - 1) ?? '';
  if ((guardsDay(words.slice(0, -n)) && !text.startsWith('the ')) || splitsDate(text, before)) return null;
  // It isn't always on the next monday.
  if (/(?:^| )bank holiday$/.test(words.slice(-n - 2, -n).join(' '))) return null;
  // "Memorial day weekend", "book a table for valentine's day"
  if ((text === 'weekend' && /day$/.test(before)) || (before === 'for' && /[a-z] (?:day|eve)$/.test(text)))
    return null;
  if (takesDay.test(words.slice(0, -n).join(' '))) return null;
  // "Zoe's 18th 8pm"
  if (/^\d+[a-z]+$/.test(text) && /['’]s$/.test(before)) return null;
  // "Next friday" is more specific than a day after it, and replaces that.
  const isSpecific = /^(?:this|next) /;
  if (reading.day && (!isSpecific.test(text) || isSpecific.test(reading.dayText))) return null;
  const take = () => {
    Object.assign(reading, { day: found.date, dayText: text });
    if (text === 'tonight') reading.half ??= 'pm';
  };
  const isPeriod = /^(?:this|next) (?:week|month|weekend)$|^today$/.test(text);
  const openers = isPeriod ? periodOpeners : dateOpeners;
  // "Log on tomorrow"
  const isOpened = !text.startsWith('in ') && !(before === 'on' && /^to/.test(text));
  return { n, label: found.label, take, ...(isOpened && { openers }) };
};

// "for 30m", "2 hours", "1h 30m"
const duration: PhrasePass = ({ words }, reading) => {
  if (reading.estimateMin !== null) return null;
  const phrase = readLongest(words, readDuration);
  if (!phrase || words.at(-phrase.n - 1) === 'in') return null;
  const { n, found } = phrase;
  const take = () => {
    reading.estimateMin = found;
  };
  return { n, label: durationLabel(found), take, openers: lengthOpeners };
};

// The first pass that reads something wins, so that "every 2nd tue" is read before "tue".
const passes: readonly PhrasePass[] = [
  timesPerPeriod,
  dayRange,
  limit,
  repeating,
  onWorkDays,
  yearly,
  inSomeTime,
  partOfDay,
  hours,
  clockTime,
  allDay,
  day,
  duration,
];

// How the words begin that can end a phrase. Most lines end in others, and are read at every keystroke.
const phraseEnds = new RegExp(
  `\\d|^(?:${[...weekdayWords.keys(), ...monthWords.keys(), ...partsOfDay.keys()].join('|')}|to|tm|noon|mid|workday|[ap]\\.?m|` +
    'o.?clock|now|all|eo|eve|da|week|biweek|fortnight|month|quarter|year|annual|h|min|time$|sharp$|onwards$)',
);

/** Whether a phrase can end in a word. */
export function canEndPhrase(word: string): boolean {
  return phraseEnds.test(word);
}

/** The first phrase at the end of a line that is understood. */
export function findPhrase(end: LineEnd, reading: PhraseReading): FoundPhrase | undefined {
  if (!canEndPhrase(end.words.at(-1) ?? '')) return undefined;
  for (const pass of passes) {
    const found = pass(end, reading);
    if (found) return found;
  }
  return undefined;
}
