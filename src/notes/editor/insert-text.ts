import { caretAtEnd } from './caret.ts';
import { lineAt, selectedRange } from './lines.ts';

/**
 * Replaces tabs, spaces at the start of a line, and several in a row, by non-breaking spaces, because markup would
 * collapse them. So the columns of a pasted table stay apart.
 */
function keepSpaces(line: string): string {
  const words = line.replaceAll('\u00a0', ' ').replaceAll('\t', '    ');
  return words.replace(/^ +| (?= )/g, (spaces) => '\u00a0'.repeat(spaces.length));
}

/** Replaces the selection by plain text. Each of its lines becomes a separate line. */
export function insertPlainText(text: HTMLElement, typed: string): void {
  const [first = '', ...others] = typed
    .replaceAll('\0', '')
    .split(/\r\n?|\n/)
    .map(keepSpaces);
  if (!selectedRange(text)?.collapsed) document.execCommand('delete');
  if (first) document.execCommand('insertText', false, first);
  const caret = selectedRange(text);
  let line = caret && lineAt(text, caret.startContainer);
  if (!others.length || !caret || !line) return;

  const isItem = line instanceof HTMLLIElement;
  // As with Enter, what is nested in an item goes on to the last line.
  const rest = document.createRange();
  rest.selectNodeContents(line);
  rest.setStart(caret.startContainer, caret.startOffset);
  const after = rest.extractContents();
  // In a list, empty lines are skipped, because they would become empty items.
  for (const words of isItem ? others.filter(Boolean) : others) {
    const next = line.cloneNode() as HTMLElement;
    if (isItem) next.removeAttribute('class');
    next.append(words);
    line.after(next);
    line = next;
  }
  caretAtEnd(line);
  const end = selectedRange(text)?.cloneRange();
  line.append(after);
  if (end) getSelection()?.collapse(end.startContainer, end.startOffset);
}
