import type { ClockTime, Weekday } from '#foundation/basic-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { DayTimeId } from '#plan/tasks/day-times.ts';

// These are maps and sets, not plain objects, because people can type any word, even "constructor".

const numbered = (names: readonly (readonly string[])[], first: number): ReadonlyMap<string, number> =>
  new Map(names.flatMap((words, index) => words.map((word) => [word, index + first] as const)));

const asksReminder = String.raw`(?:please\s+)?(?:(?:rem[idn]{2,4}|ping|nudge|alert|notify)\s+me|(?:set|add)\s+a\s+reminder)(?![\p{L}\p{N}])`;

/** Words at the start of a line that ask for a reminder. */
export const reminderPrefix = new RegExp(
  String.raw`^(rm(?:[.:]|(?=\s))|reminder:|${asksReminder}(?:\s+(?:to|about(?!\s+\d)|of|that)(?![\p{L}\p{N}]))?[.:,]?)\s*`,
  'iu',
);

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

/** The weekday that a word names, also in the plural: "tuesdays". */
export function weekdayOfWord(word: string): Weekday | undefined {
  return weekdayWords.get(word) ?? weekdayWords.get(word.replace(/s$/, ''));
}

// Small numbers, weekdays by their first letters, short forms and common slips.
const spellings: ReadonlyMap<string, string> = new Map([
  ...'two three four five six seven eight nine ten eleven twelve'
    .split(' ')
    .map((word, index) => [word, String(index + 2)] as const),
  ['fifteen', '15'],
  ['twenty', '20'],
  ['thirty', '30'],
  ['forty', '40'],
  ['forty-five', '45'],
  ['fifty', '50'],
  ['ninety', '90'],
  ['m-f', 'mon-fri'],
  ['mwf', 'mon/wed/fri'],
  ['m/w/f', 'mon/wed/fri'],
  ['tth', 'tue/thu'],
  ['t/th', 'tue/thu'],
  ['tu/th', 'tue/thu'],
  ['nxt', 'next'],
  ['b4', 'before'],
  ['btw', 'between'],
  ['btwn', 'between'],
  ['n', 'and'],
  ['nite', 'night'],
  ['everyday', 'every day'],
  ['tonite', 'tonight'],
  ['2nite', 'tonight'],
  ['2moro', 'tomorrow'],
  ['tomoz', 'tomorrow'],
  ['a.m', 'am'],
  ['p.m', 'pm'],
  ['wensday', 'wednesday'],
]);

const fullWeekdays = [...weekdayWords.keys()].filter((word) => word.endsWith('day'));

/** Whether a word becomes another one by a letter more, less or different, or by two in the other order. */
function isSlipOf(word: string, meant: string): boolean {
  let same = 0;
  while (same < word.length && word[same] === meant[same]) same += 1;
  const [typed, right] = [word.slice(same), meant.slice(same)];
  const isSwapped = typed[0] === right[1] && typed[1] === right[0] && typed.slice(2) === right.slice(2);
  return isSwapped || [right, right.slice(1)].includes(typed.slice(1)) || typed === right.slice(1);
}

/** The day that a mistyped word means: "tmorow", "satruday", "thursdy". */
function mistypedDay(word: string): string | undefined {
  if (/^to?m+o?r+[ow]{1,3}$/.test(word)) return 'tomorrow';
  return word.length > 5 && /[ad]y$/.test(word) && !weekdayWords.has(word)
    ? fullWeekdays.find((day) => isSlipOf(word, day))
    : undefined;
}

/** A word in lower case as phrases are read: "2" for "two" and "2ish", "mon/wed/fri" for "mwf". */
export function plainWord(word: string): string {
  const lowered = word.toLowerCase().replace(/(?<=^[\d:.]+(?:[ap]m)?)-?ish$/, '');
  return spellings.get(lowered) ?? mistypedDay(lowered) ?? lowered;
}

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

/** Words that make a weekday the name of one day in the year: "black friday", "super bowl sunday". */
export const yearlyDayWords: ReadonlySet<string> = new Set(
  'black cyber good easter palm ash shrove pancake super bowl whit maundy holy mothering remembrance'.split(
    ' ',
  ),
);

/** Words that turn a day word after them into plain text: "plan my weekend", "sales on black friday". */
export const dayWordGuards: ReadonlySet<string> = new Set([
  ...yearlyDayWords,
  ...['the', 'a', 'an', 'one', 'some', 'any', 'last', 'each', 'per', 'or'],
  ...['my', 'our', 'your', 'their', 'long', 'whole', 'mr', 'mrs', 'ms'],
]);

/** How no name ends: the words after it were taken for a phrase of their own. */
export const danglingEnd = /(?<=.) (?:at|on|by|for|from|until|till?|the|every)$/i;

/** A part of the day, and whether an hour next to its name is am or pm. */
interface PartOfDay {
  /** The time it stands for, unless the person has set their own. */
  time: ClockTime;
  half: 'am' | 'pm';
  /** The person's setting for it, if there is one. */
  slot?: DayTimeId;
}

/** Parts of the day, by their names. */
export const partsOfDay: ReadonlyMap<string, PartOfDay> = new Map<string, PartOfDay>([
  ['morning', { time: '09:00', half: 'am', slot: 'morning' }],
  ['am', { time: '09:00', half: 'am', slot: 'morning' }],
  ['lunchtime', { time: '12:30', half: 'pm' }],
  ['afternoon', { time: '14:00', half: 'pm', slot: 'afternoon' }],
  ['pm', { time: '14:00', half: 'pm', slot: 'afternoon' }],
  ['evening', { time: '18:00', half: 'pm', slot: 'evening' }],
  ['eve', { time: '18:00', half: 'pm', slot: 'evening' }],
  ['night', { time: '20:00', half: 'pm' }],
]);

/** The time that a part of the day stands for. */
export function timeOfPart({ time, slot }: PartOfDay, { settings }: PlanDocument): ClockTime {
  return (slot && settings.dayTimes?.[slot]) ?? time;
}
