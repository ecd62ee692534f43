import { caretAtEnd, keepSelection } from './caret.ts';
import { addLineBelow } from './insert-text.ts';
import {
  contentsOf,
  formLines,
  isBlank,
  isList,
  lineAt,
  linesOf,
  nestedList,
  renameElement,
  selectedRange,
  toggleQuote,
  wordsOf,
} from './lines.ts';
import { listAround, makeRichList, outdentListItem, unlistItems } from './lists.ts';
import { formOfMarker, type MarkedForm, readMarkedLine } from './markers.ts';

type Change = () => void;

/** The line with the caret, and the range from its start to the caret. Undefined if text is selected. */
function paragraphBeforeCaret(
  text: HTMLElement,
): { line: HTMLElement; before: Range; isAtEnd: boolean } | undefined {
  const caret = selectedRange(text);
  const line = caret?.collapsed ? lineAt(text, caret.startContainer) : undefined;
  if (!caret || !line) return undefined;
  const before = contentsOf(line);
  before.setEnd(caret.startContainer, caret.startOffset);
  const after = contentsOf(line);
  after.setStart(caret.startContainer, caret.startOffset);
  return { line, before, isAtEnd: after.toString() === '' };
}

/** Whether a line is a heading. Its number, as in "2. The storm", belongs to its words and doesn't begin a list. */
const isHeading = (line: HTMLElement) => /^H[1-3]$/.test(line.tagName);

function apply(text: HTMLElement, form: MarkedForm): void {
  keepSelection(text, () => {
    if ('heading' in form) formLines(text, form.heading);
    else makeRichList(text, form.list, form.start);
  });
}

/** Removes characters from the start of a line. The others keep their formats and links. */
function cutStart(line: HTMLElement, length: number): void {
  const walker = document.createTreeWalker(line, NodeFilter.SHOW_TEXT);
  let left = length;
  while (left > 0 && walker.nextNode() instanceof Text) {
    const piece = walker.currentNode as Text;
    const cut = Math.min(left, piece.length);
    piece.deleteData(0, cut);
    left -= cut;
  }
}

/**
 * What a space that was just typed changes. If a line only contains a marker such as "-" or "#", the line gets the
 * format for it.
 */
function changeBySpace(text: HTMLElement): Change | undefined {
  const found = paragraphBeforeCaret(text);
  if (!found || found.line.closest('li')) return undefined;
  const { before } = found;
  const form = formOfMarker(before.toString().trim());
  if (!form || ('list' in form && isHeading(found.line))) return undefined;
  return () => {
    before.deleteContents();
    apply(text, form);
  };
}

/** Moves a list item out by one level. An item on the top level leaves the list. */
function stepOut(text: HTMLElement, item: HTMLElement): Change {
  const isNested = listAround(item)?.parentElement instanceof HTMLLIElement;
  return () => keepSelection(text, () => (isNested ? outdentListItem(text) : unlistItems(text)));
}

/** The innermost format with which a line begins. What is typed there gets it. */
function formatAtStart(line: HTMLElement): Element {
  let place: Element = line;
  while (place.firstChild instanceof Element && place.firstChild.matches('b, strong, i, em, u, s, span')) {
    place = place.firstChild;
  }
  return place;
}

/**
 * Moves what follows the caret in a line into a new one of the same kind, or into a normal one. In a list, the new item
 * takes over everything below that line.
 */
function splitLine(line: HTMLElement, { endContainer, endOffset }: Range, isNormal = false): void {
  const after = document.createRange();
  after.selectNodeContents(line);
  after.setStart(endContainer, endOffset);
  const rest = after.extractContents();
  const added = addLineBelow(line, '');
  const next = isNormal ? renameElement(added, 'p') : added;
  next.replaceChildren(rest);
  for (const part of [line, next]) {
    // Removes what is left of a text that ended at the caret.
    part.normalize();
    if (!wordsOf(part)) formatAtStart(part).prepend(document.createElement('br'));
  }
  getSelection()?.collapse(formatAtStart(next), 0);
}

/** What Enter does instead of starting a new line, if anything. */
function changeByEnter(text: HTMLElement): Change | undefined {
  const found = paragraphBeforeCaret(text);
  if (!found) return undefined;
  const { line, before, isAtEnd } = found;
  const item = line.closest('li');
  if (item) {
    if (isBlank(line)) return stepOut(text, item);
    if (line === item && !nestedList(item)) return undefined;
    // Browsers would put the new line into the same item, or below the items that are nested in it.
    return () => splitLine(line, before, isAtEnd && line !== item);
  }
  const quote = line.closest('blockquote');
  if (quote && !quote.textContent?.trim()) return () => keepSelection(text, () => toggleQuote(text));

  const words = wordsOf(line);
  const marked = isAtEnd && !isHeading(line) ? readMarkedLine(words) : undefined;
  // Within a quote, some browsers only break the line, and then Enter never leads out of it.
  if (!marked) return quote === line ? () => splitLine(line, before) : undefined;
  return () => {
    cutStart(line, words.length - marked.words.length);
    caretAtEnd(line);
    apply(text, marked.form);
    const caret = selectedRange(text);
    const written = caret && lineAt(text, caret.startContainer)?.closest('li');
    const next = document.createElement('li');
    next.append(document.createElement('br'));
    written?.after(next);
    getSelection()?.collapse(next, 0);
  };
}

/**
 * What Backspace does at the start of a list item, heading or quote: the line becomes a normal paragraph. A divider
 * above the line goes.
 */
function changeByBackspace(text: HTMLElement): Change | undefined {
  const found = paragraphBeforeCaret(text);
  if (found?.before.toString() !== '' || found.before.cloneContents().querySelector('br')) return undefined;
  const { line } = found;
  const holder = line.closest<HTMLElement>('li, blockquote');
  if (holder && holder !== line && holder.firstElementChild !== line) return undefined;
  if (holder instanceof HTMLLIElement) return stepOut(text, holder);
  if (holder) return () => keepSelection(text, () => toggleQuote(text));
  const above = line.previousElementSibling;
  if (above instanceof HTMLHRElement) return () => keepSelection(text, () => above.remove());
  const isBlankHeading = line.tagName !== 'P' && isBlank(line);
  return isBlankHeading ? () => keepSelection(text, () => formLines(text, 'p')) : undefined;
}

/**
 * What Delete does in an empty line, and at the end of one that is above a divider: the empty line or the divider goes,
 * and what is below stays as it is.
 */
function changeByDelete(text: HTMLElement): Change | undefined {
  const found = paragraphBeforeCaret(text);
  if (!found?.isAtEnd) return undefined;
  const { line } = found;
  const { parentElement: holder, nextElementSibling: below } = line;
  const isSpare = !line.textContent && !(holder instanceof HTMLLIElement) && linesOf(text).at(-1) !== line;
  if (!isSpare) {
    return below instanceof HTMLHRElement ? () => keepSelection(text, () => below.remove()) : undefined;
  }
  return () =>
    keepSelection(text, () => {
      line.remove();
      if (isList(holder) && !holder.childElementCount) holder.remove();
    });
}

const changes: Readonly<Record<string, (text: HTMLElement) => Change | undefined>> = {
  insertParagraph: changeByEnter,
  deleteContentBackward: changeByBackspace,
  deleteContentForward: changeByDelete,
  insertText: changeBySpace,
};

/**
 * Returns the change of format that an input causes, if any. For Enter, Backspace and Delete this is called before the
 * input and replaces it, for a space after it.
 */
export function richAutoformat(text: HTMLElement, inputType: string): Change | undefined {
  return changes[inputType]?.(text);
}
