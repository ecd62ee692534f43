import { buildElement } from '#foundation/ui/element.ts';
import { sanitizeRichHtml } from '#plan/notes/markup.ts';
import { caretAtEnd, countedText, getSelectionOffsets, setSelectionOffsets } from './caret.ts';
import { isBlank, lineAt, selectedRange } from './lines.ts';
import { shortenSelection } from './many-lines.ts';

/**
 * Replaces tabs, spaces at the start of a line, and several in a row, by non-breaking spaces, because markup would
 * collapse them. So the columns of a pasted table stay apart.
 */
export function keepSpaces(text: string): string {
  const words = text.replaceAll('\u00a0', ' ').replaceAll('\t', '    ');
  return words.replace(/^ +| (?= )/gm, (spaces) => '\u00a0'.repeat(spaces.length));
}

/**
 * To be called after words were deleted. Keeps a space that now stands right before the caret: some browsers would drop
 * it as soon as something is typed.
 */
export function keepSpaceBeforeCaret(): void {
  const { anchorNode: place, anchorOffset: at = 0 } = getSelection() ?? {};
  const words = place instanceof Text ? place : place?.childNodes[at - 1];
  if (!(words instanceof Text) || !words.data.endsWith(' ')) return;
  if (place === words && at < words.length) return;
  // In this order, the caret stays behind it, with the formats of what is typed next.
  words.insertData(words.length - 1, '\u00a0');
  words.deleteData(words.length - 1, 1);
}

/** A copy of what is in a range, in copies of the elements around it that are inside `top`. */
function copyOf(range: Range, top: HTMLElement): DocumentFragment {
  const copy = range.cloneContents();
  const { commonAncestorContainer: holder } = range;
  let around = holder instanceof Element ? holder : holder.parentElement;
  for (; around && around !== top; around = around.parentElement) {
    const outer = around.cloneNode() as Element;
    outer.append(copy);
    copy.append(outer);
  }
  return copy;
}

/** A copy of the selected words with their formats and links. Undefined if more than one line is selected. */
export function copySelectedWords(text: HTMLElement): Node | undefined {
  const range = selectedRange(text);
  const line = range && lineAt(text, range.commonAncestorContainer);
  if (!line || range.collapsed) return undefined;
  const words = copyOf(range, line);
  return words.querySelector('ul, ol') ? undefined : words;
}

/** The selected words, with an end for each line that is selected up to the next one. */
export function selectedWords(text: HTMLElement): string {
  return countedText(text)
    .slice(...getSelectionOffsets(text))
    .replaceAll('\u00a0', ' ');
}

/** Copies the selected lines for other texts and programs. Browsers would put an empty line after each paragraph. */
export function copyLines(text: HTMLElement, data: DataTransfer): void {
  const range = selectedRange(text);
  if (!range) return;
  const markup = document.createElement('div');
  markup.append(copyOf(range, text));
  data.setData('text/html', sanitizeRichHtml(markup.innerHTML));
  data.setData('text/plain', selectedWords(text));
}

/** Deletes the selected words, if there are any. */
export function deleteSelectedText(text: HTMLElement): void {
  if (selectedRange(text)?.collapsed) return;
  shortenSelection(text);
  document.execCommand('delete');
}

/**
 * To be called after a triple click. It selects from the start of a line to the start of the next one, so that the line
 * is copied as one of its own. Some browsers leave its end out.
 */
export function takeLineEnd(text: HTMLElement): void {
  const [start, end] = getSelectionOffsets(text);
  const words = countedText(text);
  // An empty line below has such an end, too.
  const isLeftOut = start < end && words[end - 1] !== '\n' && words[end] === '\n';
  if (isLeftOut) setSelectionOffsets(text, start, end + 1);
}

/**
 * To be called before other words replace whole lines, so that the next line stays one of its own. Returns whether lines
 * are selected up to the start of the next one.
 */
export function spareNextLine(text: HTMLElement): boolean {
  if (selectedRange(text)?.collapsed) return false;
  const words = countedText(text);
  const [start, end] = getSelectionOffsets(text);
  const isLineStart = (at: number) => at === 0 || words[at - 1] === '\n';
  const isWhole = start < end && end < words.length && isLineStart(start) && isLineStart(end);
  if (isWhole) setSelectionOffsets(text, start, end - 1);
  return isWhole;
}

/** Inserts a copy of words at the caret. */
export function insertWords(text: HTMLElement, words: Node): void {
  const last = words instanceof DocumentFragment ? words.lastChild : words;
  selectedRange(text)?.insertNode(words);
  if (last) getSelection()?.setPosition(last, last instanceof Text ? last.length : last.childNodes.length);
}

/**
 * Adds a line of the same kind below another. In a list it gets an item of its own, which takes over what is nested in
 * the item above, as with Enter.
 */
export function addLineBelow(line: HTMLElement, words: string): HTMLElement {
  const next = line.cloneNode() as HTMLElement;
  next.append(words);
  const item = line.closest('li');
  if (!item) {
    line.after(next);
    return next;
  }
  const added = item === line ? next : document.createElement('li');
  added.removeAttribute('class');
  if (added !== next) added.append(next);
  while (line !== item && line.nextSibling) added.append(line.nextSibling);
  item.after(added);
  return next;
}

/** The item that has the caret before its first word. */
function itemBelowCaret(text: HTMLElement): HTMLElement | undefined {
  const caret = selectedRange(text);
  const item = caret?.collapsed && lineAt(text, caret.startContainer)?.closest('li');
  if (!item || isBlank(item)) return undefined;
  const before = document.createRange();
  before.setStart(item, 0);
  before.setEnd(caret.startContainer, caret.startOffset);
  return before.toString() === '' ? item : undefined;
}

/** Replaces the selection by plain text. Each of its lines becomes a separate line. */
export function insertPlainText(text: HTMLElement, typed: string): void {
  const [first = '', ...others] = typed
    .replaceAll('\0', '')
    .split(/\r\n?|\n/)
    .map(keepSpaces);
  const below = others.at(-1) === '' && itemBelowCaret(text);
  if (below) {
    // Whole lines become items above this one, which stays as it is.
    for (const words of [first, ...others].filter(Boolean)) {
      below.before(buildElement('li', {}, words));
    }
    return;
  }
  // Whole lines that replace others don't need another line end. Browsers copy a paragraph with two.
  if (spareNextLine(text)) while (others.at(-1) === '') others.pop();
  deleteSelectedText(text);
  if (first) document.execCommand('insertText', false, first);
  const caret = selectedRange(text);
  let line = caret && lineAt(text, caret.startContainer);
  if (!others.length || !caret || !line) return;

  const isInList = line.closest('li') !== null;
  const rest = document.createRange();
  rest.selectNodeContents(line);
  rest.setStart(caret.startContainer, caret.startOffset);
  const after = rest.extractContents();
  // In a list, empty lines are skipped, because they would become empty items.
  for (const words of isInList ? others.filter(Boolean) : others) line = addLineBelow(line, words);
  caretAtEnd(line);
  const end = selectedRange(text)?.cloneRange();
  line.append(after);
  if (end) getSelection()?.collapse(end.startContainer, end.startOffset);
}
