import { cleanCssColor } from '#plan/notes/markup-style.ts';
import { keepSelection } from './caret.ts';
import { blankParagraph, renameElement } from './lines.ts';

/** Stands for "no colour" until it is taken out: the browser can paint over a colour, but not take one away. */
export const noColour = '#010203';

const blocks = 'p, div, h1, h2, h3, h6, ul, ol, blockquote, hr';
const mixed = `:is(li, blockquote, div):has(> :is(p, div, h1, h2, h3, h6, blockquote))`;
const emptyWords = ':is(b, strong, i, em, u, s, strike, del, font, span, a):empty';
const blankLines = ':is(p, h1, h2, h3, h6, li, blockquote):empty';
const colourProperties = ['color', 'background-color'] as const;

/** The colours in a text, as the browser writes them. */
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

function cleanStyleOf(element: HTMLElement, colours: ReadonlySet<string>): void {
  const { style } = element;
  for (const property of [...style]) {
    const isColour = colourProperties.some((name) => name === property);
    const isKept = isColour ? colours.has(style.getPropertyValue(property)) : property === 'text-align';
    if (!isKept) style.removeProperty(property);
  }
  if (style.length > 0) return;
  element.removeAttribute('style');
  if (element instanceof HTMLSpanElement) element.replaceWith(...element.childNodes);
}

/** What the browser types in a chosen colour may be in an element of old. */
function renameFont(font: HTMLElement, colours: ReadonlySet<string>): void {
  const span = document.createElement('span');
  span.style.color = font.getAttribute('color') ?? '';
  span.style.backgroundColor = font.style.backgroundColor;
  span.append(...font.childNodes);
  font.replaceWith(span);
  cleanStyleOf(span, colours);
}

/** Puts words that stand beside lines into lines of their own. */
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

/** Takes an element without words away, with those around it that have none either, and holds its line open. */
function removeEmpty(element: Element): void {
  const { parentElement: parent } = element;
  element.remove();
  if (parent?.matches(emptyWords)) removeEmpty(parent);
  else if (parent?.matches(blankLines)) parent.append(document.createElement('br'));
}

/** Moves a list that the browser has put directly into a list into the item before it. */
function moveIntoItem(list: Element): void {
  const before = list.previousElementSibling;
  if (before instanceof HTMLLIElement) before.append(list);
  else {
    const item = document.createElement('li');
    list.before(item);
    item.append(list);
  }
}

/**
 * Brings the elements of a text that was just changed into the form in which texts are kept, so that what is seen is
 * what is saved. Browsers carry looks of the page over into the text when lines are joined: only the given colours
 * stay.
 */
export function tidyText(text: HTMLElement, colours: ReadonlySet<string>): void {
  const find = (selector: string) => [...text.querySelectorAll<HTMLElement>(selector)];
  const repairs: (() => void)[] = [];
  for (const empty of find(emptyWords)) repairs.push(() => removeEmpty(empty));
  for (const list of find(':is(ul, ol) > :is(ul, ol)')) repairs.push(() => moveIntoItem(list));
  for (const struck of find('strike, del')) repairs.push(() => renameElement(struck, 's'));
  for (const font of find('font')) repairs.push(() => renameFont(font, colours));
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

/** A colour as the browser writes it. */
export function writtenColour(colour: string): string {
  return cleanCssColor(colour) ?? colour;
}
