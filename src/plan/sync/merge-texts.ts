import type { BlockConfig } from '#plan/document/layout-types.ts';
import { htmlToPlainText, noteHtml, sanitizeRichHtml } from '#plan/notes/markup.ts';
import { textBlockHtml } from '#plan/pages/text-block.ts';

// Texts are merged piece by piece, like code. What only one side has changed is taken from there. Where both sides have
// changed the same part, both versions stay, in the same order on every device.

type Pieces = readonly string[];

/** If comparing two texts would take more steps than this, the whole text counts as rewritten. */
const mostWork = 4_000_000;

/** Lines that have this part of their letters or words in common are versions of the same line. */
const mostlyAlike = 0.75;

/** For each piece of a text, its place in another text, or −1 if it is not there. The places ascend. */
function placesIn(text: Pieces, other: Pieces): number[] {
  const places = text.map(() => -1);
  let start = 0;
  while (start < text.length && start < other.length && text[start] === other[start]) {
    places[start] = start;
    start += 1;
  }
  let [end, otherEnd] = [text.length, other.length];
  while (end > start && otherEnd > start && text[end - 1] === other[otherEnd - 1]) {
    end -= 1;
    otherEnd -= 1;
    places[end] = otherEnd;
  }
  const [rows, columns] = [end - start, otherEnd - start];
  if (rows * columns > mostWork) return places;
  // The length of the longest common sequence of pieces, from each pair of places to the end.
  const width = columns + 1;
  const same = new Uint32Array((rows + 1) * width);
  const at = (row: number, column: number) => same[row * width + column] ?? 0;
  for (let row = rows - 1; row >= 0; row--) {
    for (let column = columns - 1; column >= 0; column--) {
      same[row * width + column] =
        text[start + row] === other[start + column]
          ? at(row + 1, column + 1) + 1
          : Math.max(at(row + 1, column), at(row, column + 1));
    }
  }
  for (let row = 0, column = 0; row < rows && column < columns; ) {
    if (text[start + row] === other[start + column]) places[start + row++] = start + column++;
    else if (at(row + 1, column) >= at(row, column + 1)) row++;
    else column++;
  }
  return places;
}

/** A range of pieces in the old text, and what one side has replaced it with. */
interface Edit {
  from: number;
  to: number;
  pieces: Pieces;
}

interface SideEdit extends Edit {
  side: number;
}

function editsOf(base: Pieces, text: Pieces): Edit[] {
  const places = [...placesIn(base, text), text.length];
  const edits: Edit[] = [];
  let [from, at] = [0, 0];
  for (const [to, place] of places.entries()) {
    if (place < 0) continue;
    if (to > from || place > at) edits.push({ from, to, pieces: text.slice(at, place) });
    [from, at] = [to + 1, place + 1];
  }
  return edits;
}

/** A part of the old text after applying the edits within it. */
function withEdits(base: Pieces, from: number, to: number, edits: readonly Edit[]): Pieces {
  let at = from;
  const text = edits.flatMap((edit) => {
    const before = base.slice(at, edit.from);
    at = edit.to;
    return [...before, ...edit.pieces];
  });
  return [...text, ...base.slice(at, to)];
}

type Clash = (base: Pieces, one: Pieces, other: Pieces) => Pieces | undefined;

const isSame = (one: Pieces, other: Pieces) =>
  one.length === other.length && one.every((piece, index) => piece === other[index]);

/**
 * The pieces of a text that was changed in two places. Where edits overlap, `clash` merges them; if it gives undefined,
 * so does this.
 */
function mergePieces(
  base: Pieces,
  one: Pieces,
  other: Pieces,
  clash: Clash,
  changes = editsOf,
): string[] | undefined {
  const edits = [one, other]
    .flatMap((text, side): SideEdit[] => changes(base, text).map((edit) => ({ ...edit, side })))
    .sort((first, second) => first.from - second.from || first.to - second.to);
  const merged: Pieces[] = [];
  let done = 0;
  for (let next = edits.shift(); next; next = edits.shift()) {
    const { from } = next;
    let { to } = next;
    const met = [next];
    // Two edits overlap when they change the same pieces, or when both insert between the same two.
    while (edits[0] && (edits[0].from < to || (edits[0].to === from && to === from))) {
      to = Math.max(to, edits[0].to);
      met.push(...edits.splice(0, 1));
    }
    const [mine = [], theirs = []] = [0, 1].map((side) => {
      const own = met.filter((edit) => edit.side === side);
      return withEdits(base, from, to, own);
    });
    const before = base.slice(from, to);
    let both: Pieces | undefined;
    if (isSame(mine, before) || isSame(mine, theirs)) both = theirs;
    else both = isSame(theirs, before) ? mine : clash(before, mine, theirs);
    if (!both) return undefined;
    merged.push(base.slice(done, from), both);
    done = to;
  }
  return [...merged, base.slice(done)].flat();
}

const wordsOf = (text: string): Pieces => text.match(/<[^<>]*>|\s|[^\s<]+|</g) ?? [];

/** How a text begins that goes on from another one, which can end within a word. */
const startOf = (text: string) => text.trimEnd().replace(/(<\/[^<>]*>)+$/, '');

/** Whether all words of a text are in another one, of which it can also be an earlier version, cut in a word. */
const isWithin = (one: Pieces, other: Pieces) =>
  other.join('').startsWith(startOf(one.join(''))) || placesIn(one, other).every((place) => place >= 0);

/** The sentences of a line, with the blanks before them, and its tags and end. */
const sentencesOf = (text: string): Pieces => text.split(/(?<=[.!?…])(?=\s|&nbsp;)|(?=[<\n])|(?<=>)/);

/** Sentences that were written in the same place stand there one after the other. */
const bothSentences: Clash = (_base, one, other) => {
  if (isWithin(one, other)) return other;
  if (isWithin(other, one)) return one;
  const [first = '', second = ''] = [one.join(''), other.join('')].sort();
  return [first, /^\s|^&nbsp;/.test(second) ? second : ` ${second}`];
};

const withoutTags = (line: string) => line.replace(/<[^<>]*>/g, '').trim();

/** The letters of some words. Tags, and signs that markup writes as several letters, stay whole. */
const lettersOf = (words: Pieces): Pieces => words.join('').match(/<[^<>]*>|&[^\s<>&;]+;|./gsu) ?? [];

const hasOnlyAdded = (base: Pieces, text: Pieces) => editsOf(base, text).every(({ from, to }) => from === to);

/** What both sides have added at the same place stands there one after the other, first what goes on with a word. */
const bothAdded: Clash = (_base, one, other) => {
  const isApart = (text: string) => /^\s/.test(text);
  return [one.join(''), other.join('')].sort(
    (first, second) => Number(isApart(first)) - Number(isApart(second)) || (first < second ? -1 : 1),
  );
};

/** Words that both sides have added stay apart. Where both have written on in the same word, it keeps all letters. */
const bothWritten: Clash = (base, one, other) => {
  if (base.length === 0) {
    const [first = '', second = ''] = bothAdded(base, one, other) ?? [];
    const isApart = /\s$/.test(first) || /^\s/.test(second) || !withoutTags(first) || !withoutTags(second);
    return [first, isApart ? '' : ' ', second];
  }
  const [old, mine, theirs] = [lettersOf(base), lettersOf(one), lettersOf(other)];
  const isClear = hasOnlyAdded(old, mine) && hasOnlyAdded(old, theirs);
  return isClear ? mergePieces(old, mine, theirs, bothAdded) : undefined;
};

/**
 * Merges a line that both sides have changed, word by word. If both have replaced the same words, both versions are
 * kept: of the sentence, or of the line if it has only one.
 */
function mergeLine(base: string, one: string, other: string): Pieces {
  if (one === other || one === base) return [other];
  if (other === base) return [one];
  // Two people who begin in the same empty line write a line each.
  if (!withoutTags(base)) return [one, other].sort();
  const words = mergePieces(wordsOf(base), wordsOf(one), wordsOf(other), bothWritten);
  if (words) return [words.join('')];
  const [sentences, others] = [sentencesOf(one), sentencesOf(other)];
  const isShared = (sentence: string) => /^[^<]*\S/.test(sentence) && others.includes(sentence);
  if (!sentences.some(isShared)) return [one, other].sort();
  return mergePieces(sentencesOf(base), sentences, others, bothSentences) ?? [one, other].sort();
}

type Compare = (one?: string, other?: string) => boolean;

/** Whether one line is an earlier version of the other, to which words were added. */
const hasGrown: Compare = (one = '', other = '') => {
  const [words, others] = [wordsOf(one), wordsOf(other)];
  return isWithin(words, others) || isWithin(others, words);
};

/** Whether two lines have so many pieces in common that one is probably the other, with some of them corrected. */
const isCorrected =
  (cut: (line: string, length: number) => Pieces): Compare =>
  (one = '', other = '') => {
    const [short = '', long = ''] = [one, other].map(withoutTags).sort((a, b) => a.length - b.length);
    const pieces = cut(short, short.length);
    const shared = placesIn(pieces, cut(long, short.length)).filter((place) => place >= 0);
    return shared.length >= pieces.length * mostlyAlike;
  };

const hasSameWords = isCorrected((line) => line.split(/\s+/));
const hasSameLetters = isCorrected((line, length) => [...line.slice(0, length)]);

/**
 * The changes of lines, each by itself where it is clear which line has become which. Otherwise, whoever adds a line
 * beside one that is being written would seem to have changed that, too.
 */
const lineEditsOf = (base: Pieces, text: Pieces): Edit[] =>
  editsOf(base, text).flatMap(({ from, to, pieces }) => {
    const old = base.slice(from, to);
    const most = Math.min(old.length, pieces.length);
    const isEven = old.length === pieces.length;
    let [start, end] = [0, 0];
    // A new line can be much like the one that it was added beside, such as the next one of a list.
    for (const isVersion of [hasGrown, hasSameWords, hasSameLetters]) {
      while (start < most - end && (isEven || isVersion(old[start], pieces[start]))) start++;
      while (end < most - start && isVersion(old.at(-1 - end), pieces.at(-1 - end))) end++;
    }
    const single = (at: number, piece: number): Edit => ({
      ...{ from: from + at, to: from + at + 1 },
      pieces: pieces.slice(piece, piece + 1),
    });
    const rest = { from: from + start, to: to - end, pieces: pieces.slice(start, pieces.length - end) };
    return [
      ...Array.from({ length: start }, (_, at) => single(at, at)),
      ...(rest.to > rest.from || rest.pieces.length > 0 ? [rest] : []),
      ...Array.from({ length: end }, (_, at) => single(old.length - end + at, pieces.length - end + at)),
    ];
  });

/** The lines of two texts. One that both have was copied from one to the other by an earlier merge, and stays once. */
function linesOfBoth(one: Pieces, other: Pieces): Pieces {
  const [first = [], second = []] = [one, other].sort((a, b) => (a.join('') < b.join('') ? -1 : 1));
  const places = placesIn(first, second).map((place, at) => (first[at]?.trim() ? place : -1));
  let [at, secondAt] = [0, 0];
  return [...places, second.length].flatMap((place, index) => {
    if (place < 0) return [];
    const lines = [
      ...first.slice(at, index),
      ...second.slice(secondAt, place),
      ...first.slice(index, index + 1),
    ];
    [at, secondAt] = [index + 1, place + 1];
    return lines;
  });
}

const keepBoth: Clash = (base, one, other) =>
  base.length === one.length && base.length === other.length
    ? base.flatMap((line, index) => mergeLine(line, one[index] ?? '', other[index] ?? ''))
    : linesOfBoth(one, other);

/** The longer line that a line has become, if somebody has typed on in it. */
function laterOf(line: string, others: Pieces): string | undefined {
  if (!withoutTags(line) || others.includes(line)) return undefined;
  const start = startOf(line);
  return others.find((other) => other.length > line.length && other.startsWith(start));
}

/** What two sides have gone on from, if they have more in common than an older text: that and their common lines. */
function lastOfBoth(older: Pieces, one: Pieces, other: Pieces): Pieces {
  const lastOf = (lines: Pieces, others: Pieces) =>
    lines.map((line) => {
      const later = laterOf(line, others);
      return later && !lines.includes(later) ? later : line;
    });
  const common = placesIn(lastOf(one, other), lastOf(other, one)).flatMap((place, at) => {
    const [mine = '', theirs = ''] = [one[at], other[place]];
    return place < 0 ? [] : [mine.length < theirs.length ? mine : theirs];
  });
  // Of a line that was shortened or typed on since, only the longer form: whoever has the other one has changed it.
  return linesOfBoth(
    older.filter((line) => !laterOf(line, common)),
    common.filter((line) => !laterOf(line, older)),
  );
}

/** Merges two texts. If `isOlder`, both have gone on from a later text than `base`, which had what both contain. */
type MergeTexts = (base: string, one: string, other: string, isOlder?: boolean) => string;

function merge(
  split: (text: string) => Pieces,
  ...[base, one, other, isOlder]: Parameters<MergeTexts>
): string {
  if (!isOlder && one === base) return other;
  if (!isOlder && other === base) return one;
  const [before, mine, theirs] = [split(base), split(one), split(other)];
  const latest = isOlder ? lastOfBoth(before, mine, theirs) : before;
  return mergePieces(latest, mine, theirs, keepBoth, lineEditsOf)?.join('') ?? one;
}

/** Merges plain text that was changed in two places. */
export const mergePlainTexts: MergeTexts = (...texts) => {
  // The last line gets an end as well, so that lines can be added below it.
  const lines = (text: string) => (text ? `${text}\n`.split(/(?<=\n)/) : []);
  return merge(lines, ...texts).replace(/\n$/, '');
};

const blockEdges = /(?=<(?:p|h[1-6]|li|ul|ol|blockquote|hr|div)\b|<\/(?:ul|ol|blockquote|div)>)/;

/** Merges the markup of a note that was changed in two places. */
export const mergeMarkup: MergeTexts = (...texts) => {
  // Browsers write a blank in another way until the next word is begun.
  const blocks = (text: string) => (text ? text.replaceAll('&nbsp;', ' ').split(blockEdges) : []);
  return sanitizeRichHtml(merge(blocks, ...texts).replace(/ (?= |<\/)/g, '&nbsp;'));
};

/** The fields in which people write more than a line, with the function that merges two versions of each. */
export const textFields: Readonly<Record<string, MergeTexts>> = {
  html: mergeMarkup,
  body: mergePlainTexts,
  note: mergePlainTexts,
};

/** A text in the form in which it is merged. The markup of a plain-text note is made here. */
export const textIn = (data: Readonly<Record<string, unknown>>, field: string): string =>
  field === 'html' ? noteHtml(data) : String(data[field] ?? '');

/**
 * The fields of the plan whose words are merged, on top of those that others can write in as well. Titles and other
 * texts of one line are none of them: half of one and half of another would be a name that nobody wrote.
 */
const ownTextFields: typeof textFields = {
  ...textFields,
  description: mergePlainTexts,
  why: mergePlainTexts,
  plan: mergePlainTexts,
  goingWell: mergePlainTexts,
  couldImprove: mergePlainTexts,
};

/** A text with the words of both sides; undefined when it isn't one to merge, or only one side changed it. */
export function mergeWritten(
  field: string,
  base: unknown,
  one: unknown,
  other: unknown,
  isOlder = base === undefined,
): string | undefined {
  if (one === other || one === base || other === base || !Object.hasOwn(ownTextFields, field))
    return undefined;
  // A text that was taken back may leave no field.
  const [mine, theirs] = [one ?? '', other ?? ''];
  if (typeof mine !== 'string' || typeof theirs !== 'string') return undefined;
  return ownTextFields[field]?.(String(base ?? ''), mine, theirs, isOlder);
}

/** The words that two sides have written in a block of a page; undefined when at most one of them did. */
export function mergeBlockWords(
  kind: unknown,
  base: BlockConfig | undefined,
  one: BlockConfig,
  other: BlockConfig,
): BlockConfig | undefined {
  if (kind === 'quotes') {
    const lines = mergeWritten('body', base?.lines, one.lines, other.lines);
    return lines === undefined ? undefined : { lines };
  }
  if (kind !== 'text') return undefined;
  // A block that was stored as plain text gets its markup when somebody writes there.
  const html = mergeWritten('html', base && (base.html || textBlockHtml(base)), one.html, other.html);
  return html === undefined ? undefined : { html, body: htmlToPlainText(html) };
}

/** Where places in a text are after it was merged with another version: each stays at its words. */
export function movedPlaces(before: string, after: string, places: readonly number[]): number[] {
  const split = (text: string): Pieces => text.match(/\s|\S+/g) ?? [];
  const [old, merged] = [split(before), split(after)];
  const there = placesIn(old, merged);
  const endsOf = (pieces: Pieces) => {
    let end = 0;
    return pieces.map(({ length }) => {
      end += length;
      return end;
    });
  };
  const [ends, mergedEnds] = [endsOf(old), endsOf(merged)];
  return places.map((place) => {
    let at = ends.findIndex((end) => end >= place);
    // Between a blank and a word, the place is at the word.
    if (ends[at] === place && !old[at]?.trim() && old[at + 1]?.trim()) at += 1;
    let left = (ends[at] ?? 0) - place;
    for (; at >= 0 && (there[at] ?? -1) < 0; at--) left = 0;
    return at < 0 ? 0 : (mergedEnds[there[at] ?? 0] ?? 0) - left;
  });
}
