import { buildElement, type Child } from '#foundation/ui/element.ts';

/** One article of the help; `renderHelpText` tells how its text is written. */
export interface HelpArticle {
  /** Stands in its address, and is unique among all articles. */
  readonly id: string;
  readonly title: string;
  readonly text: string;
  /** Whether what it tells of is there; it is unless this says otherwise. */
  isOffered?(): boolean;
}

const marks = /(\*\*[^*]+\*\*|`[^`]+`|\[[^\]]+\]\([^)]+\))/;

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
 * Draws a text of the help. An empty line begins a new paragraph, and lines that begin with "- " or "1. " are a list;
 * in them, **words** stand out, `words` are to be typed as they are, and [words](#today) lead somewhere.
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
