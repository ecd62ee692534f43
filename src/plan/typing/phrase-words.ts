import type { ClockTime, Weekday } from '#foundation/basic-types.ts';

// These are maps and sets, not plain objects, because people can type any word, even "constructor".

const numbered = (names: readonly (readonly string[])[], first: number): ReadonlyMap<string, number> =>
  new Map(names.flatMap((words, index) => words.map((word) => [word, index + first] as const)));

/** Words at the start of a line that ask for a reminder. */
export const reminderPrefix =
  /^(rm(?:[.:]|(?=\s))|remind\s+me(?![\p{L}\p{N}])(?:\s+to(?![\p{L}\p{N}]))?[.:,]?)\s*/iu;

/** What can be a time to remind, and then of what: "on friday to buy flowers". */
export const timeBeforeTask = /^((?:at|by|every|in|next|on|this|tonight|tomorrow|\w+day)\b.*?) to (.+)$/i;

/** Month words, January being 1. */
export const monthWords = numbered(
  [
    ['jan', 'january'],
    ['feb', 'february'],
    ['mar', 'march'],
    ['apr', 'april'],
    ['may'],
    ['jun', 'june'],
    ['jul', 'july'],
    ['aug', 'august'],
    ['sep', 'sept', 'september'],
    ['oct', 'october'],
    ['nov', 'november'],
    ['dec', 'december'],
  ],
  1,
);

/** Weekday words, Sunday being 0. */
export const weekdayWords: ReadonlyMap<string, Weekday> = numbered(
  [
    ['sunday', 'sun'],
    ['monday', 'mon'],
    ['tuesday', 'tue', 'tues'],
    ['wednesday', 'wed', 'weds'],
    ['thursday', 'thu', 'thur', 'thurs'],
    ['friday', 'fri'],
    ['saturday', 'sat'],
  ],
  0,
);

/** The week of the month that an ordinal stands for, as in "first Monday"; 5 is the last. */
export const ordinalWords: ReadonlyMap<string, number> = new Map([
  ...numbered(
    [
      ['1st', 'first'],
      ['2nd', 'second'],
      ['3rd', 'third'],
      ['4th', 'fourth'],
      ['5th', 'fifth'],
    ],
    1,
  ),
  ['last', 5],
]);

/** Words that turn a day word after them into plain text: "plan my weekend", "the last friday". */
export const dayWordGuards: ReadonlySet<string> = new Set([
  ...['the', 'a', 'an', 'last', 'each', 'per', 'or'],
  ...['my', 'our', 'your', 'their', 'long', 'whole'],
]);

/** Words that can introduce a date. */
export const dateFillers: readonly string[] = ['on', 'by', 'due', 'for'];

/** Words that can introduce a clock time. */
export const timeFillers: readonly string[] = ['at', '@', 'by', 'around', 'before'];

/** Parts of the day, with the time they stand for, and whether an hour next to them is am or pm. */
export const partsOfDay: ReadonlyMap<string, { time: ClockTime; half: 'am' | 'pm' }> = new Map([
  ['morning', { time: '09:00', half: 'am' }],
  ['afternoon', { time: '14:00', half: 'pm' }],
  ['evening', { time: '18:00', half: 'pm' }],
  ['night', { time: '20:00', half: 'pm' }],
]);
