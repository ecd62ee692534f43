import { sanitizeRichHtml } from '#plan/notes/markup.ts';

// Texts are merged piece by piece, as code is: what was changed on one side only is taken from there, and of what both
// sides changed both versions stay, in the same order on every device.

type Pieces = readonly string[];

/** Beyond so many comparisons a text counts as written anew. */
const mostWork = 4_000_000;

/** For the pieces of a text the places where another one has the same, in order; −1 for those that it lacks. */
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
  // How many pieces can be the same from each pair of places on.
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

type Clash = (base: Pieces, one: Pieces, other: Pieces) => Pieces | undefined;

const isSame = (one: Pieces, other: Pieces) =>
  one.length === other.length && one.every((piece, index) => piece === other[index]);

/** The pieces of a text that was changed in two places; nothing when `clash` gives nothing for a part of them. */
function mergePieces(base: Pieces, one: Pieces, other: Pieces, clash: Clash): string[] | undefined {
  const [inOne, inOther] = [placesIn(base, one), placesIn(base, other)];
  const merged: string[] = [];
  const from = { base: 0, one: 0, other: 0 };
  for (let index = 0; index <= base.length; index++) {
    const isEnd = index === base.length;
    const to = isEnd ? [one.length, other.length] : [inOne[index] ?? -1, inOther[index] ?? -1];
    const [toOne = -1, toOther = -1] = to;
    if (toOne < 0 || toOther < 0) continue;
    const before = base.slice(from.base, index);
    const [mine, theirs] = [one.slice(from.one, toOne), other.slice(from.other, toOther)];
    let part: Pieces | undefined;
    if (isSame(mine, before) || isSame(mine, theirs)) part = theirs;
    else part = isSame(theirs, before) ? mine : clash(before, mine, theirs);
    if (!part) return undefined;
    merged.push(...part);
    if (!isEnd) merged.push(base[index] ?? '');
    Object.assign(from, { base: index + 1, one: toOne + 1, other: toOther + 1 });
  }
  return merged;
}

const wordsOf = (text: string): Pieces => text.match(/<[^>]*>|\s+|[^\s<]+/g) ?? [];

/** What one side has made of some pieces, with what the other has only written beside them; nothing when it did more. */
function amongAdded(base: Pieces, changed: Pieces, grown: Pieces): Pieces | undefined {
  const at = grown.findIndex(
    (piece, index) => piece === base[0] && isSame(grown.slice(index, index + base.length), base),
  );
  return at >= 0 ? grown.toSpliced(at, base.length, ...changed) : undefined;
}

/** Of a line that both sides changed, the words of both where they do not meet; else both lines. */
const keepBoth: Clash = (base, one, other) => {
  const [amongOther, amongOne] = [amongAdded(base, one, other), amongAdded(base, other, one)];
  if (!amongOther !== !amongOne) return amongOther ?? amongOne;
  if (one.length === 0) return other;
  if (other.length === 0) return one;
  if (base.length === 1 && one.length === 1 && other.length === 1) {
    const [before = '', mine = '', theirs = ''] = [...base, ...one, ...other];
    const words = mergePieces(wordsOf(before), wordsOf(mine), wordsOf(theirs), () => undefined);
    if (words) return [words.join('')];
  }
  return one.join('') < other.join('') ? [...one, ...other] : [...other, ...one];
};

const merge = (split: (text: string) => Pieces, base: string, one: string, other: string): string =>
  mergePieces(split(base), split(one), split(other), keepBoth)?.join('') ?? one;

/** Plain text that was changed in two places. */
export function mergePlainTexts(base: string, one: string, other: string): string {
  // The last line ends as the others do, so that something can be written below it.
  const lines = (text: string) => (text ? `${text}\n`.split(/(?<=\n)/) : []);
  return merge(lines, base, one, other).replace(/\n$/, '');
}

const blockEdges = /(?=<(?:p|h[1-6]|li|ul|ol|blockquote|hr|div)\b|<\/(?:ul|ol|blockquote|div)>)/;

/** The markup of a note that was changed in two places. */
export function mergeMarkup(base: string, one: string, other: string): string {
  return sanitizeRichHtml(merge((text) => (text ? text.split(blockEdges) : []), base, one, other));
}

/** The fields of records in which people write, with what becomes of two versions of them. */
export const textFields: Readonly<Record<string, (base: string, one: string, other: string) => string>> = {
  html: mergeMarkup,
  body: mergePlainTexts,
  note: mergePlainTexts,
};
