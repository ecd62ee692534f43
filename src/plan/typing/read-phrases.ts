import { findPhrase, type PhraseContext, type PhraseReading, type UnderstoodPiece } from './phrase-passes.ts';
import { monthWords, weekdayWords } from './phrase-words.ts';

/** What the phrases at the end of a line say, and the words before them. */
interface ReadLine extends PhraseReading {
  left: string[];
}

// No phrase is longer. A pasted line can have any length, and is read at every keystroke.
const mostWords = 20;

/** Whether the line ends in words that the person wants to keep. Then everything up to there stays as text. */
function endsInKept(typed: readonly string[], kept: ReadonlySet<string>): boolean {
  const line = ` ${typed.join(' ').toLowerCase()}`;
  return [...kept].some(
    (text) => line.endsWith(` ${text}`) || line.replace(/[.,;]$/, '').endsWith(` ${text}`),
  );
}

const anyOf = (words: ReadonlyMap<string, unknown>) => `(?:${[...words.keys()].join('|')})`;
const weekday = anyOf(weekdayWords);
const month = anyOf(monthWords);

// In these examples, only what stands after the bar was read.

const joiningWords =
  'every|every other|of|and|&|or|to|till?|until|from|after|before|within|since|starting|than|except|between|about|vs|at|for|the|an?';

// "On the last day of | every month", "24 dec - | 2 jan", "a week on | saturday", "1h | 30m"
const unfinished = new RegExp(
  String.raw`[^ ] (?:${joiningWords}|(?:${weekday}|${month}|\d\S{0,9}) [-–—]|(?:an?|\d{1,2}) weeks?|\d{1,2} ?(?:h|hrs?|hours?))$`,
);

// "Friday | next week", "monday | in 2 weeks", "28 | jan 12 noon"
const tornApart = new RegExp(`^(?:${weekday} .*(?:week|month)s?|\\d{1,2} ${month} \\d{1,2})$`);

// "Friday lunch | 1pm", "every night | at 11", "24/10 | 7pm", "12 june 2027 | 3pm", "20th | 3pm"
const otherDay = new RegExp(
  String.raw`\b(?:every|each|yesterday|tomorrow|${weekday}s?|${month} \d|\d{1,2}(?:st|nd|rd|th)? ${month}|\d{4}-\d\d-\d|` +
    String.raw`\d{1,2}/\d|\d{1,2}\.\d{1,2}\.)(?!\p{L})|\d(?:st|nd|rd|th)$`,
  'u',
);

/** Whether the words before the phrases show that one was only read in part, or that a time is not for today. */
function isHalfRead({ left, pieces, kept, day, start, repeat }: ReadLine): boolean {
  const [first] = pieces;
  const end = left.slice(-mostWords);
  if (!first || endsInKept(end, kept)) return false;
  const title = end.join(' ').toLowerCase();
  const isForToday = start !== null && !day && !repeat;
  return (
    unfinished.test(title) ||
    tornApart.test(`${end.at(-1)} ${first.from}`.toLowerCase()) ||
    (isForToday && otherDay.test(title))
  );
}

/**
 * Reads the phrases at the end of a line, such as "tomorrow at 7pm". At least one word is left. If a phrase was only
 * read in part, the whole line is left as it is.
 */
export function readPhrases(
  line: readonly string[],
  context: PhraseContext,
  estimateMin: number | null,
): ReadLine {
  const pieces: UnderstoodPiece[] = [];
  const unread = {
    ...context,
    estimateMin,
    day: null,
    weekday: null,
    start: null,
    repeat: null,
    half: null,
    isNight: false,
    clock: null,
    part: null,
  };
  const reading: ReadLine = { ...unread, pieces, left: [...line] };
  const { left, kept } = reading;
  while (left.length > 1) {
    const end = left.slice(-mostWords);
    const found = endsInKept(end, kept) ? undefined : findPhrase(end, reading);
    if (!found) break;
    const piece = { label: found.label, from: left.splice(-found.n).join(' ') };
    pieces.unshift(piece);
    found.take(piece);
    for (const fillers of found.fillers ?? []) {
      if (left.length > 1 && fillers.includes(left.at(-1)?.toLowerCase() ?? '')) left.pop();
    }
  }
  return isHalfRead(reading) ? { ...unread, pieces: [], left: [...line] } : reading;
}
