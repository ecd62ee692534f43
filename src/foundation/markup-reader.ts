import { readReferences } from './character-references.ts';

/** A token of markup: text, or the start or end of an element. Element names are in lower case. */
export type MarkupToken =
  | { kind: 'text'; text: string }
  | { kind: 'open'; name: string; attributes: ReadonlyMap<string, string>; closed: boolean }
  | { kind: 'close'; name: string };

// Elements whose content is always text, even if it looks like markup.
const textElements: ReadonlySet<string> = new Set([
  'script',
  'style',
  'iframe',
  'xmp',
  'noembed',
  'noframes',
  'textarea',
  'title',
  'plaintext',
]);

const tagStart = /<(\/?)([a-z][^\t\n\f />]*)/iy;
const attribute =
  /[\t\n\f /]*(=?[^\t\n\f />=]+|=)(?:[\t\n\f ]*=[\t\n\f ]*(?:"([^"]*)"|'([^']*)'|(?!["'])([^\t\n\f >]*)))?/y;
const commentEnd = /--!?>/g;

function matchAt(pattern: RegExp, source: string, at: number): RegExpExecArray | null {
  pattern.lastIndex = at;
  return pattern.exec(source);
}

function readAttributes(source: string, from: number): { attributes: Map<string, string>; end: number } {
  const attributes = new Map<string, string>();
  let end = from;
  for (let found = matchAt(attribute, source, end); found; found = matchAt(attribute, source, end)) {
    const [whole, name = '', quoted, apostrophed, bare] = found;
    const key = name.toLowerCase();
    if (!attributes.has(key)) attributes.set(key, readReferences(quoted ?? apostrophed ?? bare ?? ''));
    end += whole.length;
  }
  return { attributes, end };
}

/** Finds the end of a comment, declaration or malformed tag that starts with "<!", "<?" or "</". These are skipped. */
function endOfRemark(source: string, at: number): number {
  if (source.startsWith('<!--', at)) {
    const end = matchAt(commentEnd, source, at + 2);
    return end ? end.index + end[0].length : source.length;
  }
  const end = source.indexOf('>', at);
  return end < 0 ? source.length : end + 1;
}

/**
 * Reads markup token by token, much as a browser would, but without creating elements. Nothing in it can take effect,
 * so it is safe for markup from any source. Start and end tags are returned as they come, even if they don't match. It
 * is up to the caller what that means.
 */
export function* readMarkup(markup: string): Generator<MarkupToken, void, undefined> {
  const source = markup.replace(/\r\n?/g, '\n').replaceAll('\0', '');
  let at = 0;
  while (at < source.length) {
    const tag = matchAt(tagStart, source, at);
    if (!tag) {
      if (/^<[!?/]/.test(source.slice(at, at + 2))) {
        at = endOfRemark(source, at);
        continue;
      }
      const next = source.indexOf('<', at + 1);
      const end = next < 0 ? source.length : next;
      yield { kind: 'text', text: readReferences(source.slice(at, end)) };
      at = end;
      continue;
    }
    const name = (tag[2] ?? '').toLowerCase();
    const { attributes, end: last } = readAttributes(source, at + tag[0].length);
    const end = source.indexOf('>', last);
    if (end < 0) return;
    at = end + 1;
    if (tag[1]) {
      yield { kind: 'close', name };
      continue;
    }
    yield { kind: 'open', name, attributes, closed: source[end - 1] === '/' };
    if (!textElements.has(name)) continue;
    const closing = matchAt(new RegExp(`</${name}(?=[\\t\\n\\f />])`, 'gi'), source, at);
    const text = source.slice(at, closing?.index);
    const reads = name === 'textarea' || name === 'title';
    yield { kind: 'text', text: reads ? readReferences(text) : text };
    at = closing?.index ?? source.length;
  }
}
