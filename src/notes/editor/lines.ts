/**
 * A written text is made of lines: elements that hold words directly. An item of a list is a line up to the list
 * that is nested in it; an element that holds other lines is none.
 */
const lineNames = 'p, div, h1, h2, h3, h6, li, blockquote';
const lineInside = ':scope > :is(p, div, h1, h2, h3, h6, blockquote)';
const listInside = ':scope > :is(ul, ol)';

export type Place = readonly [node: Node, offset: number];

/** Whether a node is a list, of whatever kind. */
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

/** All lines of a text, in order. One without any element is a line itself. */
export function linesOf(text: HTMLElement): HTMLElement[] {
  const lines = [...text.querySelectorAll<HTMLElement>(lineNames)].filter(holdsWords);
  return lines.length > 0 ? lines : [text];
}

/** The line that a node of the text stands in. */
export function lineAt(text: HTMLElement, node: Node): HTMLElement | undefined {
  const element = node instanceof Element ? node : node.parentElement;
  const line = element?.closest<HTMLElement>(lineNames);
  return line && line !== text && text.contains(line) && holdsWords(line) ? line : undefined;
}

/** From the beginning of a line to its end, or to the list that is nested in it. */
export function contentsOf(line: HTMLElement): Range {
  const range = document.createRange();
  range.selectNodeContents(line);
  const nested = nestedList(line);
  if (nested) range.setEndBefore(nested);
  return range;
}

/** The words of a line. */
export function wordsOf(line: HTMLElement): string {
  return contentsOf(line).toString();
}

/** Whether nothing is written in a line. */
export function isBlank(line: HTMLElement): boolean {
  return wordsOf(line).trim() === '';
}

/** What is selected in a text, or the caret in it; none when the selection is elsewhere. */
export function selectedRange(text: HTMLElement): Range | undefined {
  // Nothing is selected in what is not on the page, and asking costs a layout.
  const selection = text.isConnected ? getSelection() : null;
  if (!selection?.rangeCount) return undefined;
  const range = selection.getRangeAt(0);
  return text.contains(range.commonAncestorContainer) ? range : undefined;
}

function reaches(range: Range, line: HTMLElement): boolean {
  const { startContainer, startOffset, endContainer, endOffset } = contentsOf(line);
  return (
    range.comparePoint(endContainer, endOffset) >= 0 && range.comparePoint(startContainer, startOffset) <= 0
  );
}

/** The lines that the selection reaches into. */
export function selectedLines(text: HTMLElement): HTMLElement[] {
  const range = selectedRange(text);
  if (!range) return [];
  const line = lineAt(text, range.startContainer);
  if (range.collapsed && line) return [line];
  const lines = linesOf(text).filter((each) => reaches(range, each));
  const last = lines.at(-1);
  if (lines.length < 2 || !last) return lines;
  // A line pressed three times is selected up to the beginning of the next one.
  const into = contentsOf(last);
  into.setEnd(range.endContainer, range.endOffset);
  return into.toString() === '' && !isBlank(last) ? lines.slice(0, -1) : lines;
}

/** Puts an element of another name in the place of one; its contents and how it is aligned stay. */
export function renameElement(element: HTMLElement, name: string): HTMLElement {
  const renamed = document.createElement(name);
  const { textAlign } = element.style;
  if (textAlign) renamed.style.textAlign = textAlign;
  renamed.append(...element.childNodes);
  element.replaceWith(renamed);
  return renamed;
}

/** A paragraph in which nothing is written. */
export function blankParagraph(): HTMLElement {
  const paragraph = document.createElement('p');
  paragraph.append(document.createElement('br'));
  return paragraph;
}

/** Gives the selected lines the form of an element: a paragraph, a heading, small text. */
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

/** Aligns the selected lines. */
export function alignLines(text: HTMLElement, side: string): void {
  for (const line of selectedLines(text)) line.style.textAlign = side;
}

/** Makes the selected lines a quote, or plain when they are in one. Items of a list stay as they are. */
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

/** Draws a line below what the caret stands in, and gives the place to write on. */
export function insertRule(text: HTMLElement): Place | undefined {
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
