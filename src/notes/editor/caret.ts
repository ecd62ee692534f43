import { lineAt, linesOf, nestedList, selectedRange, type TextPosition } from './lines.ts';

/**
 * The text nodes and line breaks of a line, in order. A break at the very end is left out, because it only gives an
 * empty line its height.
 */
function piecesOf(line: HTMLElement): (Text | HTMLBRElement)[] {
  const nested = nestedList(line);
  const walker = document.createTreeWalker(line, NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT);
  const pieces: (Text | HTMLBRElement)[] = [];
  for (let node = walker.nextNode(); node && node !== nested; node = walker.nextNode()) {
    if (node instanceof Text || node instanceof HTMLBRElement) pieces.push(node);
  }
  return pieces.at(-1) instanceof Text ? pieces : pieces.slice(0, -1);
}

const lengthOf = (piece: Text | HTMLBRElement) => (piece instanceof Text ? piece.length : 1);

function lengthOfLine(line: HTMLElement): number {
  return piecesOf(line).reduce((sum, piece) => sum + lengthOf(piece), 0);
}

/** The offset of a position within a line. */
function offsetInLine(line: HTMLElement, [node, offset]: TextPosition): number {
  const before = document.createRange();
  before.setStart(line, 0);
  before.setEnd(node, offset);
  let sum = 0;
  for (const piece of piecesOf(line)) {
    if (piece === node) return sum + offset;
    if (!before.intersectsNode(piece)) break;
    sum += lengthOf(piece);
  }
  return sum;
}

/** The words of a text as offsets count them: each line break is one character, within a line and at its end. */
export function countedText(text: HTMLElement): string {
  const wordsIn = (line: HTMLElement) =>
    piecesOf(line).map((piece) => (piece instanceof Text ? piece.data : '\n'));
  return linesOf(text)
    .map((line) => wordsIn(line).join(''))
    .join('\n');
}

function offsetAt(text: HTMLElement, [node, offset]: TextPosition): number {
  const line = lineAt(text, node);
  const point = document.createRange();
  point.setStart(node, offset);
  let sum = 0;
  for (const each of linesOf(text)) {
    if (each === line || each === text) return sum + offsetInLine(each, [node, offset]);
    // A position between two lines belongs to the later one.
    if (!line && point.comparePoint(each, 0) >= 0) return sum;
    sum += lengthOfLine(each) + 1;
  }
  return Math.max(0, sum - 1);
}

/** A selection by its two ends. Unlike a `Range`, it doesn't change when the text is removed from the page. */
export type Selected = readonly [start: TextPosition, end: TextPosition];

/** The ends of the selection in a text. Undefined if the selection is elsewhere. */
export function selectedPlaces(text: HTMLElement): Selected | undefined {
  const range = selectedRange(text);
  return (
    range && [
      [range.startContainer, range.startOffset],
      [range.endContainer, range.endOffset],
    ]
  );
}

/** The start and end of a selection as offsets, counted as in `getSelectionOffsets`. */
export function offsetsOf(text: HTMLElement, [start, end]: Selected): [start: number, end: number] {
  const from = offsetAt(text, start);
  const isCaret = start[0] === end[0] && start[1] === end[1];
  return [from, isCaret ? from : offsetAt(text, end)];
}

/**
 * The offsets at which the selection starts and ends in a text, or [−1, −1] if it is elsewhere. Each character counts
 * as one, and so does each line end, so that a caret in an empty line has its own offset.
 */
export function getSelectionOffsets(text: HTMLElement): [start: number, end: number] {
  const selected = selectedPlaces(text);
  return selected ? offsetsOf(text, selected) : [-1, -1];
}

function indexOf(node: Node): number {
  return [...(node.parentNode?.childNodes ?? [])].indexOf(node as ChildNode);
}

function placeInLine(line: HTMLElement, offset: number): TextPosition {
  let left = offset;
  let last: TextPosition = [line, 0];
  for (const piece of piecesOf(line)) {
    const isText = piece instanceof Text;
    if (isText ? left <= piece.length : left === 0) {
      return isText ? [piece, left] : [piece.parentNode ?? line, indexOf(piece)];
    }
    last = isText ? [piece, piece.length] : [piece.parentNode ?? line, indexOf(piece) + 1];
    left -= lengthOf(piece);
  }
  return last;
}

function placeAt(text: HTMLElement, offset: number): TextPosition {
  let left = Math.max(0, offset);
  const lines = linesOf(text);
  for (const line of lines) {
    const length = lengthOfLine(line);
    if (left <= length) return placeInLine(line, left);
    left -= length + 1;
  }
  const last = lines.at(-1) ?? text;
  return placeInLine(last, lengthOfLine(last));
}

/** The places of offsets as returned by `getSelectionOffsets`. Offsets after the end count as the end. */
export function placesAt(text: HTMLElement, start: number, end = start): Selected {
  const from = placeAt(text, start);
  return [from, end === start ? from : placeAt(text, end)];
}

/** Selects by offsets. */
export function setSelectionOffsets(text: HTMLElement, start: number, end = start): void {
  const [from, to] = placesAt(text, start, end);
  getSelection()?.setBaseAndExtent(...from, ...to);
}

export function caretAtEnd(line: HTMLElement): void {
  getSelection()?.collapse(...placeInLine(line, lengthOfLine(line)));
}

/** Changes the elements of a text and keeps the selection. */
export function keepSelection(text: HTMLElement, change: () => void): void {
  const [start, end] = getSelectionOffsets(text);
  change();
  if (start >= 0) setSelectionOffsets(text, start, end);
}
