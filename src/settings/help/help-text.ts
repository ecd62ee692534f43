import { buildElement, type Child } from '#foundation/ui/element.ts';

/** A help article. `renderHelpText` explains the format of its text. */
export interface HelpArticle {
  /** Used in the address of the article. Unique among all articles. */
  readonly id: string;
  readonly title: string;
  readonly text: string;
  /** Whether the subject of the article is available. By default, it is. */
  isOffered?(): boolean;
}

const marks = /(\*\*[^*]+\*\*|`[^`]+`|\[[^[\]]+\]\([^()]+\))/;

function pieceOf(piece: string): Child {
  const [, strong] = /^\*\*(.+)\*\*$/.exec(piece) ?? [];
  if (strong) return buildElement('strong', null, strong);
  const [, code] = /^`(.+)`$/.exec(piece) ?? [];
  if (code) return buildElement('code', null, code);
  const [, words, href] = /^\[(.+)\]\((.+)\)$/.exec(piece) ?? [];
  if (!words || !href) return piece;
  const isOutside = href.startsWith('/');
  return buildElement('a', { href, target: isOutside && '_blank', rel: isOutside && 'noopener' }, words);
}

const line = (text: string): Child => text.split(marks).map(pieceOf);

/**
 * Draws the text of an article. An empty line starts a new paragraph, and lines that begin with "- " or "1. " form a
 * list. Within the text, **words** are bold, `words` are code, and [words](#today) are a link.
 */
export function renderHelpText(text: string): HTMLElement[] {
  return text
    .trim()
    .split(/\n\s*\n/)
    .map((block) => {
      const lines = block.split('\n').map((each) => each.trim());
      const kind = { '-': 'ul', '1': 'ol' }[block.trim().charAt(0)];
      if (!kind) return buildElement('p', null, line(lines.join(' ')));
      const items = lines.map((each) => buildElement('li', null, line(each.replace(/^(-|\d+\.) /, ''))));
      return buildElement(kind as 'ul', null, items);
    });
}
