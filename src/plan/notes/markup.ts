import { type MarkupToken, readMarkup } from '#foundation/markup-reader.ts';
import { cleanCssColor, cleanStyle } from './markup-style.ts';

/** A text in which the three characters with a meaning in markup are escaped. */
export function escapeHtmlText(text: string): string {
  return text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;');
}

/** A text as browsers write it into markup. */
function writeText(text: string): string {
  return escapeHtmlText(text).replaceAll('\u00a0', '&nbsp;');
}

function writeAttribute(name: string, value: string): string {
  return value ? ` ${name}="${writeText(value).replaceAll('"', '&quot;')}"` : '';
}

/** Elements of stored text that begin a line of their own. */
const lineElements: ReadonlySet<string> = new Set(['p', 'div', 'h1', 'h2', 'h3', 'h6', 'li', 'blockquote']);

const keptElements: ReadonlySet<string> = new Set([
  ...lineElements,
  'ul',
  'ol',
  'b',
  'strong',
  'i',
  'em',
  'u',
  's',
  'span',
  'a',
]);

// Older names of elements that are kept.
const renamed: ReadonlyMap<string, string> = new Map([
  ['font', 'span'],
  ['strike', 's'],
  ['del', 's'],
]);

// These are removed with everything inside. Other elements that are not kept are replaced by their contents.
const droppedElements: ReadonlySet<string> = new Set([
  'script',
  'style',
  'iframe',
  'object',
  'template',
  'svg',
  'math',
  'video',
  'audio',
]);

const emptyElements: ReadonlySet<string> = new Set(
  'area base basefont bgsound br col embed frame hr img input link meta param source track wbr'.split(' '),
);

// When one of these begins, it ends the open paragraph. When it ends, so does everything that is still open inside it.
const blockElements: ReadonlySet<string> = new Set([
  ...lineElements,
  ...'ul ol h4 h5 hr address article aside center dd details dialog dir dl dt fieldset figcaption figure'.split(
    ' ',
  ),
  ...'footer form header hgroup main menu nav pre section summary table tbody td tfoot th thead tr'.split(
    ' ',
  ),
]);

const lists: ReadonlySet<string> = new Set(['ul', 'ol']);

// Only these can end themselves, as in <svg/>.
const drawings: ReadonlySet<string> = new Set(['svg', 'math']);

const headings: ReadonlySet<string> = new Set(['h1', 'h2', 'h3', 'h4', 'h5', 'h6']);

// Nobody writes markup as deep as this, and browsers stop nesting only somewhat deeper.
const mostNested = 200;

interface OpenElement {
  /** The name in its end tag. */
  name: string;
  /** The element that is written for it; absent if only its contents are kept. */
  written?: string;
  /** Neither it nor anything inside it is written. */
  dropped?: true;
  /** A list whose items can be ticked. */
  checklist?: boolean;
}

type Attributes = ReadonlyMap<string, string>;

function hasClass(attributes: Attributes, name: string): boolean {
  return (attributes.get('class') ?? '').split(/\s+/).includes(name);
}

/**
 * The attributes of a link to a task or event of the plan, or to a web or mail address; undefined for any other link.
 */
function linkAttributes(attributes: Attributes): string | undefined {
  const kind = attributes.get('data-k') ?? '';
  const id = attributes.get('data-id') ?? '';
  if (['task', 'event'].includes(kind) && /^[^\s"'<>&]+$/.test(id)) {
    return writeAttribute('data-k', kind) + writeAttribute('data-id', id);
  }
  const address = attributes.get('href')?.trim() ?? '';
  if (!/^(https?:\/\/|mailto:)/i.test(address)) return undefined;
  return `${writeAttribute('href', address)} target="_blank" rel="noopener noreferrer"`;
}

/**
 * Turns the tokens of any markup into the markup in which notes are stored.
 *
 * The result is nested as browsers nest it: no block inside a paragraph, no heading or link inside another, every
 * element ended. So neither a browser nor a second cleaning changes it.
 */
class MarkupCleaner {
  readonly #open: OpenElement[] = [];
  readonly #output: string[] = [];

  take(token: MarkupToken): void {
    if (token.kind === 'open') this.#begin(token.name, token.attributes, token.closed);
    else if (token.kind === 'text') this.#write(writeText(token.text));
    else if (token.name === 'br') this.#write('<br>');
    else this.#end(token.name);
  }

  finish(): string {
    this.#endFrom(0);
    return this.#output.join('');
  }

  get #dropping(): boolean {
    return this.#open.at(-1)?.dropped ?? false;
  }

  #write(markup: string): void {
    if (!this.#dropping) this.#output.push(markup);
  }

  #begin(name: string, attributes: Attributes, closed: boolean): void {
    const drops = this.#dropping || droppedElements.has(name);
    if (!drops) this.#endBefore(name);
    if (name === 'br' || name === 'hr') this.#write(`<${name}>`);
    if (emptyElements.has(name) || (closed && drawings.has(name))) return;
    if (this.#open.length >= mostNested && (this.#dropping || !drops)) return;
    this.#open.push(drops ? { name, dropped: true } : this.#written(name, attributes));
  }

  #written(name: string, attributes: Attributes): OpenElement {
    const written = renamed.get(name) ?? name;
    const kept = keptElements.has(written) ? this.#attributesOf(name, attributes) : undefined;
    if (kept === undefined) return { name };
    this.#write(`<${written}${kept}>`);
    return { name, written, checklist: written === 'ul' && hasClass(attributes, 'chk') };
  }

  /** The attributes to write for a kept element, or undefined if only its contents are kept. */
  #attributesOf(name: string, attributes: Attributes): string | undefined {
    switch (name) {
      case 'a':
        return this.#open.some(({ written }) => written === 'a') ? undefined : linkAttributes(attributes);
      case 'font': {
        const color = cleanCssColor(attributes.get('color'));
        return color && writeAttribute('style', `color: ${color};`);
      }
      case 'span':
        return writeAttribute('style', cleanStyle(attributes.get('style'), false)) || undefined;
      case 'strike':
      case 'del':
        return '';
      default:
        return (
          writeAttribute('class', this.#classOf(name, attributes)) +
          writeAttribute('start', name === 'ol' ? firstNumber(attributes) : '') +
          writeAttribute('style', cleanStyle(attributes.get('style'), true))
        );
    }
  }

  #classOf(name: string, attributes: Attributes): string {
    if (name === 'ul' && hasClass(attributes, 'chk')) return 'chk';
    const parent = this.#open.findLast(({ written }) => written);
    return name === 'li' && parent?.checklist && hasClass(attributes, 'done') ? 'done' : '';
  }

  /** Ends the open elements that can't contain an element with this name. */
  #endBefore(name: string): void {
    if (blockElements.has(name)) this.#endFrom(this.#open.findLastIndex(({ written }) => written === 'p'));
    const last = this.#open.findLastIndex(({ written }) => written);
    if (headings.has(name) && headings.has(this.#open[last]?.written ?? '')) this.#endFrom(last);
    if (name === 'li') this.#endFrom(this.#openItem());
  }

  /** The index of the open list item that ends when the next one begins, or −1. */
  #openItem(): number {
    const nearest = this.#open.findLastIndex(
      ({ written = '' }) => blockElements.has(written) && written !== 'div',
    );
    return this.#open[nearest]?.written === 'li' ? nearest : -1;
  }

  #end(name: string): void {
    const reachesThrough = blockElements.has(name);
    const index = this.#open.findLastIndex(
      (element) =>
        element.name === name ||
        (name === 'li' && lists.has(element.name)) ||
        (!reachesThrough && !element.dropped && blockElements.has(element.name)),
    );
    if (this.#open[index]?.name === name) this.#endFrom(index);
  }

  /** Ends every element from an index on; −1 ends none. */
  #endFrom(index: number): void {
    if (index < 0) return;
    for (const { written } of this.#open.splice(index).reverse()) {
      if (written) this.#output.push(`</${written}>`);
    }
  }
}

function firstNumber(attributes: Attributes): string {
  const start = attributes.get('start') ?? '';
  return /^\d{1,4}$/.test(start) ? start : '';
}

/**
 * Reduces any markup to the small part of it in which notes are stored. Scripts, event handlers, pictures, other styles
 * and all links except web and mail addresses are removed, and none of the markup takes effect while it is cleaned.
 */
export function sanitizeRichHtml(markup: string | null | undefined): string {
  const cleaner = new MarkupCleaner();
  for (const token of readMarkup(typeof markup === 'string' ? markup : '')) cleaner.take(token);
  return cleaner.finish();
}

/** Gathers text line by line. */
class PlainLines {
  readonly #lines: string[] = [];
  #line = '';

  add(text: string): void {
    this.#line += text;
  }

  /** Ends the line, empty or not. */
  end(): void {
    this.#lines.push(this.#line);
    this.#line = '';
  }

  /** Begins a line of its own, with the mark of a list item if it is one. */
  begin(mark = ''): void {
    if (this.#line) this.end();
    this.#line = mark;
  }

  finish(): string {
    this.begin();
    return this.#lines
      .join('\n')
      .replace(/\n{3,}/g, '\n\n')
      .trim();
  }
}

/** The words of any markup as plain text: a line for each block, with a sign before list items, "[x] " if ticked. */
export function htmlToPlainText(markup: string | null | undefined, bullet = '- '): string {
  const lines = new PlainLines();
  const checklists: boolean[] = [];
  for (const token of readMarkup(sanitizeRichHtml(markup))) {
    const isList = token.kind !== 'text' && (token.name === 'ul' || token.name === 'ol');
    if (token.kind === 'text') {
      lines.add(token.text);
    } else if (token.kind === 'close') {
      if (isList) checklists.pop();
      if (lineElements.has(token.name)) lines.end();
    } else if (isList) {
      checklists.push(token.attributes.get('class') === 'chk');
    } else if (token.name === 'li') {
      const ticked = token.attributes.get('class') === 'done';
      lines.begin(checklists.at(-1) ? (ticked ? '[x] ' : '[ ] ') : bullet);
    } else if (token.name === 'br') {
      lines.end();
    } else if (token.name === 'hr') {
      lines.begin();
      lines.add('---');
      lines.end();
    } else if (lineElements.has(token.name)) {
      lines.begin();
    }
  }
  return lines.finish();
}

/** Plain text as stored markup: a paragraph for each line. */
export function plainTextToHtml(text: string | null | undefined): string {
  if (!text) return '';
  return text
    .replaceAll('\0', '')
    .split(/\r\n?|\n/)
    .map((line) => `<p>${line ? writeText(line) : '<br>'}</p>`)
    .join('');
}

/** The markup that shows the words of a note, whether it was written as rich text or not. */
export function noteHtml(note: { html?: string | null; body?: string | null }): string {
  return note.html ? sanitizeRichHtml(note.html) : plainTextToHtml(note.body);
}
