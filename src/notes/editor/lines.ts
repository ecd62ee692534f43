/**
 * A text consists of lines: elements that directly contain words. A list item is a line up to the list that is nested
 * in it. An element that contains other lines isn't a line itself.
 */
const lineNames = 'p, div, h1, h2, h3, h6, li, blockquote';
const lineInside = ':scope > :is(p, div, h1, h2, h3, h6, blockquote)';
const listInside = ':scope > :is(ul, ol)';

export type TextPosition = readonly [node: Node, offset: number];

/** Whether a node is a list of any kind. */
export function isList(node: Node | null | undefined): node is HTMLUListElement | HTMLOListElement {
  return node instanceof HTMLUListElement || node instanceof HTMLOListElement;
}

/** The first list that is nested in an item. */
export function nestedList(item: Element): HTMLElement | null {
  return item.querySelector<HTMLElement>(listInside);
}

function holdsWords(element: HTMLElement): boolean {
  if (element.querySelector(lineInside)) return false;
  return element instanceof HTMLLIElement || !element.querySelector(`${listInside}, :scope > hr`);
}

/** All lines of a text in order. A text without elements is a single line. */
export function linesOf(text: HTMLElement): HTMLElement[] {
  const lines = [...text.querySelectorAll<HTMLElement>(lineNames)].filter(holdsWords);
  return lines.length > 0 ? lines : [text];
}

/** The line that contains a node. */
export function lineAt(text: HTMLElement, node: Node): HTMLElement | undefined {
  const element = node instanceof Element ? node : node.parentElement;
  const line = element?.closest<HTMLElement>(lineNames);
  return line && line !== text && text.contains(line) && holdsWords(line) ? line : undefined;
}

/** The range from the start of a line to its end, or to the list that is nested in it. */
export function contentsOf(line: HTMLElement): Range {
  const range = document.createRange();
  range.selectNodeContents(line);
  const nested = nestedList(line);
  if (nested) range.setEndBefore(nested);
  return range;
}

/** Where the contents of a line end: after its last node, or before the list that is nested in it. */
function endOf(line: HTMLElement): TextPosition {
  const nested = nestedList(line);
  return [line, nested ? [...line.childNodes].indexOf(nested) : line.childNodes.length];
}

/** The plain text of a line. */
export function wordsOf(line: HTMLElement): string {
  const nested = nestedList(line);
  if (!nested) return line.textContent ?? '';
  let words = '';
  for (const node of line.childNodes) {
    if (node === nested) break;
    words += node.textContent ?? '';
  }
  return words;
}

/** Whether a line is empty or contains only spaces. */
export function isBlank(line: HTMLElement): boolean {
  return wordsOf(line).trim() === '';
}

/** The selection in a text, which may be just a caret. Undefined if the selection is elsewhere. */
export function selectedRange(text: HTMLElement): Range | undefined {
  // A text that isn't on the page can't contain the selection, and asking for the selection forces a layout.
  const selection = text.isConnected ? getSelection() : null;
  if (!selection?.rangeCount) return undefined;
  const range = selection.getRangeAt(0);
  return text.contains(range.commonAncestorContainer) ? range : undefined;
}

/** How many of the lines come first for which something holds. It holds for no line after these. */
function countFirst(lines: readonly HTMLElement[], holds: (line: HTMLElement) => boolean): number {
  let [least, most] = [0, lines.length];
  while (least < most) {
    const middle = Math.floor((least + most) / 2);
    const line = lines[middle];
    if (line && holds(line)) least = middle + 1;
    else most = middle;
  }
  return least;
}

/** The lines that the selection covers at least partly. */
export function selectedLines(text: HTMLElement): HTMLElement[] {
  const range = selectedRange(text);
  if (!range) return [];
  const line = lineAt(text, range.startContainer);
  if (range.collapsed && line) return [line];
  const all = linesOf(text);
  // Comparing a range with a line takes longer the more lines there are.
  const lines = all.slice(
    countFirst(all, (each) => range.comparePoint(...endOf(each)) < 0),
    countFirst(all, (each) => range.comparePoint(each, 0) <= 0),
  );
  const last = lines.at(-1);
  if (lines.length < 2 || !last) return lines;
  // A triple click selects from the start of a line to the start of the next one, which doesn't count.
  const into = contentsOf(last);
  into.setEnd(range.endContainer, range.endOffset);
  return into.toString() === '' && !isBlank(last) ? lines.slice(0, -1) : lines;
}

/** Replaces an element by one with another name. Its content and alignment are kept. */
export function renameElement(element: HTMLElement, name: string): HTMLElement {
  const renamed = document.createElement(name);
  const { textAlign } = element.style;
  if (textAlign) renamed.style.textAlign = textAlign;
  renamed.append(...element.childNodes);
  element.replaceWith(renamed);
  return renamed;
}

/** An empty paragraph. */
export function blankParagraph(): HTMLElement {
  const paragraph = document.createElement('p');
  paragraph.append(document.createElement('br'));
  return paragraph;
}

/** Turns the selected lines into elements with this name: paragraphs, headings or small text. */
export function formLines(text: HTMLElement, name: string): void {
  for (const line of selectedLines(text)) {
    if (!(line instanceof HTMLLIElement)) {
      const isInItem = name === 'p' && line.parentElement instanceof HTMLLIElement;
      if (isInItem) line.replaceWith(...line.childNodes);
      else renameElement(line, name);
    } else if (name !== 'p') {
      const contents = contentsOf(line);
      const form = document.createElement(name);
      form.append(contents.extractContents());
      line.prepend(form);
    }
  }
}

export function alignLines(text: HTMLElement, side: string): void {
  for (const line of selectedLines(text)) line.style.textAlign = side;
}

/** Turns the selected lines into a quote, or back if they are in one. List items stay as they are. */
export function toggleQuote(text: HTMLElement): void {
  const lines = selectedLines(text).filter((line) => !line.closest('li'));
  const isQuoted = lines.some((line) => line.closest('blockquote'));
  for (const line of lines) {
    const quote = line.closest('blockquote');
    if (!isQuoted) renameElement(line, 'blockquote');
    else if (quote === line) renameElement(line, 'p');
    else quote?.replaceWith(...quote.childNodes);
  }
}

/** Inserts a horizontal line below the current paragraph or list. Returns the position where writing continues. */
export function insertRule(text: HTMLElement): TextPosition | undefined {
  const line = selectedLines(text).at(-1);
  let block: HTMLElement | null | undefined = line;
  while (block?.parentElement && block.parentElement !== text) block = block.parentElement;
  if (!line || !block) return undefined;
  const rule = document.createElement('hr');
  const isReplaced = block === line && isBlank(line);
  if (isReplaced) block.replaceWith(rule);
  else block.after(rule);
  const next = rule.nextElementSibling;
  if (next instanceof HTMLElement && !(next instanceof HTMLHRElement)) return [linesOf(next)[0] ?? next, 0];
  const paragraph = blankParagraph();
  rule.after(paragraph);
  return [paragraph, 0];
}
