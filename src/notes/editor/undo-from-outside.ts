import { isBehindWindow } from '#foundation/ui/windows.ts';
import { addUndoSource, type TakenBack } from '#shell/undo.ts';
import type { LeftText } from './left-text.ts';

const mostTexts = 8;

/** The texts in which the person has written last, by the keys of their editors. */
const texts = new Map<string, LeftText>();

/** When the last change was made that still stands in a text which isn't remembered any more. */
let forgottenAt = Number.NEGATIVE_INFINITY;

const isSeen = ({ body }: LeftText): boolean => body.isConnected && !isBehindWindow(body);

/** When the last change of a text was made that can be undone from outside. */
function newestAt(text: LeftText): number {
  const isInReach = isSeen(text) || text.name !== undefined;
  return (isInReach ? text.newestAt : undefined) ?? Number.NEGATIVE_INFINITY;
}

// Ctrl+Z also undoes the changes of a text after the person has left it, or has closed it.
addUndoSource({
  get forgottenAt() {
    return forgottenAt;
  },
  get newestAt() {
    return Math.max(...[...texts.values()].map(newestAt));
  },
  takeBack(): TakenBack {
    const [text] = [...texts.values()].sort((one, other) => newestAt(other) - newestAt(one));
    if (!text) return undefined;
    if (!isSeen(text)) {
      const { name } = text;
      const isUndone = text.undoUnseen();
      // Perhaps the text is shared, and the person may only read it now.
      if (isUndone === false) return { refused: `“${name}” stays as it is.` };
      return isUndone && { undone: `Wrote in “${name}”` };
    }
    if (!text.undo()) return undefined;
    text.restoreSelection();
    text.body.scrollIntoView({ block: 'nearest' });
    return { undone: '' };
  },
});

function forget(key: string, text: LeftText): void {
  texts.delete(key);
  forgottenAt = Math.max(forgottenAt, newestAt(text));
}

/** To be called after each change of a text. */
export function noteWriting(key: string, text: LeftText): void {
  texts.delete(key);
  texts.set(key, text);
  const [[oldest, last] = []] = texts;
  if (texts.size > mostTexts && oldest !== undefined && last) forget(oldest, last);
}

/** To be called when a text is shown in a new editor. */
export function followText(key: string, text: LeftText): void {
  const before = texts.get(key);
  if (before?.history === text.history) texts.set(key, text);
  else if (before) forget(key, before);
}
