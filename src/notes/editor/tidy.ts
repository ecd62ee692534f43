import { cleanCssColor } from '#plan/notes/markup-style.ts';
import { keepSelection } from './caret.ts';
import { blankParagraph, isList, renameElement } from './lines.ts';

/**
 * A colour that stands for "no colour" until the text is tidied. Needed because the browser's commands can set a
 * colour, but not remove it.
 */
export const noColour = '#010203';

const blocks = 'p, div, h1, h2, h3, h6, ul, ol, blockquote, hr';
const mixed = `:is(li, blockquote, div):has(> :is(p, div, h1, h2, h3, h6, blockquote))`;
const emptyWords = ':is(b, strong, i, em, u, s, strike, del, font, span, a):empty';
const formatted = ':is(b, strong, i, em, u, s, a)[style]';
const blankLines = ':is(p, h1, h2, h3, h6, li, blockquote):empty';
const colourProperties = ['color', 'background-color'] as const;

/** The colours in a text, in the browser's notation. */
export function coloursIn(text: HTMLElement): string[] {
  return [...text.querySelectorAll<HTMLElement>('[style]')].flatMap(({ style }) =>
    colourProperties.map((property) => style.getPropertyValue(property)).filter(Boolean),
  );
}

function keepsItsStyle({ style }: HTMLElement, colours: ReadonlySet<string>): boolean {
  return [...style].every((property) =>
    property === 'text-align' ? true : colours.has(style.getPropertyValue(property)),
  );
}

/**
 * Moves words that are to have no colour out of coloured ones, which are split there. Some browsers only put them into a
 * colour of their own within the other.
 */
function leaveColour(words: HTMLElement, property: string, colours: ReadonlySet<string>): void {
  const spanAround = (element: HTMLElement) => element.parentElement?.closest('span');
  let coloured = spanAround(words);
  while (coloured && !coloured.style.getPropertyValue(property)) coloured = spanAround(coloured);
  if (!coloured) return;
  const part = document.createRange();
  part.setStartAfter(words);
  part.setEndAfter(coloured);
  const rest = part.extractContents();
  part.setStartBefore(words);
  part.setEndAfter(coloured);
  const own = part.extractContents();
  const copy = own.querySelector('span');
  copy?.style.removeProperty(property);
  if (copy) cleanStyleOf(copy, colours);
  if (rest.textContent) coloured.after(rest);
  coloured.after(own);
  if (!coloured.textContent) coloured.remove();
}

function cleanStyleOf(element: HTMLElement, colours: ReadonlySet<string>): void {
  const { style } = element;
  for (const property of [...style]) {
    const isColour = colourProperties.some((name) => name === property);
    const isKept = isColour ? colours.has(style.getPropertyValue(property)) : property === 'text-align';
    if (style.getPropertyValue(property) === writtenColour(noColour)) leaveColour(element, property, colours);
    if (!isKept) style.removeProperty(property);
  }
  if (style.length > 0) return;
  element.removeAttribute('style');
  if (element instanceof HTMLSpanElement) element.replaceWith(...element.childNodes);
}

/**
 * Browsers give the colours of whole formatted words to the element of the format. They get one of their own, because a
 * link is saved without colours, and a format can be taken away.
 */
function separateColours(element: HTMLElement, colours: ReadonlySet<string>): void {
  const span = document.createElement('span');
  span.style.cssText = element.style.cssText;
  span.append(...element.childNodes);
  element.append(span);
  element.removeAttribute('style');
  cleanStyleOf(span, colours);
}

/** For text that is typed in a chosen colour, some browsers create an outdated `font` element. */
function renameFont(font: HTMLElement, colours: ReadonlySet<string>): void {
  const span = document.createElement('span');
  span.style.color = font.getAttribute('color') ?? '';
  span.style.backgroundColor = font.style.backgroundColor;
  span.append(...font.childNodes);
  font.replaceWith(span);
  cleanStyleOf(span, colours);
}

/** Puts text that is directly in the parent, not in a line, into new lines. */
function wrapLooseWords(parent: Element): void {
  let line: HTMLElement | undefined;
  for (const node of [...parent.childNodes]) {
    if (node instanceof Element && node.matches(blocks)) {
      line = undefined;
    } else if (!line && node instanceof Text && !node.data.trim()) {
      node.remove();
    } else {
      if (!line) {
        line = document.createElement('p');
        node.before(line);
      }
      line.append(node);
    }
  }
}

function hasLooseWords(parent: Element): boolean {
  return [...parent.childNodes].some((node) => !(node instanceof Element && node.matches(blocks)));
}

/**
 * Removes an element without text, together with parents that become empty. An empty line keeps a line break, so that
 * it stays visible.
 */
function removeEmpty(element: Element): void {
  const { parentElement: parent } = element;
  element.remove();
  if (parent?.matches(emptyWords)) removeEmpty(parent);
  else if (parent?.matches(blankLines)) parent.append(document.createElement('br'));
}

/** Whether a list item contains nothing but a plain paragraph, and perhaps lists below it. */
function isOnlyLine(line: HTMLElement): boolean {
  return [...(line.parentNode?.childNodes ?? [])].every((node) => node === line || isList(node));
}

/** Moves a list that the browser has nested directly in another list into the item before it. */
function moveIntoItem(list: Element): void {
  const before = list.previousElementSibling;
  if (before instanceof HTMLLIElement) before.append(list);
  else {
    const item = document.createElement('li');
    list.before(item);
    item.append(list);
  }
}

/** Whether a line break ends a line of words, where it shows nothing. Some browsers leave it when they join lines. */
function isSpareBreak({ previousSibling, nextSibling }: Element): boolean {
  const isAtEnd = !nextSibling || isList(nextSibling);
  return isAtEnd && !(previousSibling instanceof HTMLBRElement) && Boolean(previousSibling?.textContent);
}

/**
 * Converts the elements of a changed text into the form in which texts are saved, so that the person sees what is
 * saved. When lines are joined, browsers copy styles of the page into the text. So only the given colours are kept.
 */
export function tidyText(text: HTMLElement, colours: ReadonlySet<string>): void {
  const find = (selector: string) => [...text.querySelectorAll<HTMLElement>(selector)];
  const repairs: (() => void)[] = [];
  for (const empty of find(emptyWords)) repairs.push(() => removeEmpty(empty));
  for (const end of find(':is(p, h1, h2, h3, h6, li, blockquote) > br')) {
    if (isSpareBreak(end)) repairs.push(() => end.remove());
  }
  for (const list of find(':is(ul, ol) > :is(ul, ol)')) repairs.push(() => moveIntoItem(list));
  for (const line of find('li > p:first-child:not([style])')) {
    if (isOnlyLine(line)) repairs.push(() => line.replaceWith(...line.childNodes));
  }
  for (const struck of find('strike, del')) repairs.push(() => renameElement(struck, 's'));
  for (const font of find('font')) repairs.push(() => renameFont(font, colours));
  for (const words of find(formatted)) repairs.push(() => separateColours(words, colours));
  for (const element of find('[style]:not(font)')) {
    if (!keepsItsStyle(element, colours)) repairs.push(() => cleanStyleOf(element, colours));
  }
  for (const parent of [text, ...find(mixed)]) {
    if (hasLooseWords(parent)) repairs.push(() => wrapLooseWords(parent));
  }
  for (const line of find(blankLines)) repairs.push(() => line.append(document.createElement('br')));
  if (!text.firstElementChild && !text.textContent?.trim())
    repairs.push(() => text.replaceChildren(blankParagraph()));
  if (repairs.length === 0) return;
  keepSelection(text, () => {
    for (const repair of repairs) repair();
  });
}

/** A colour in the browser's notation. */
export function writtenColour(colour: string): string {
  return cleanCssColor(colour) ?? colour;
}
