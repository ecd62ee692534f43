import { isBehindWindow } from '#foundation/ui/windows.ts';
import type { WrittenText } from './written-text.ts';

/**
 * Undoes the last change of a text after the person has left it, and returns the focus to the text. Does nothing if the
 * text isn't visible. Returns whether something was undone.
 */
export function undoFromOutside(text: WrittenText): boolean {
  const { body } = text;
  if (!body.isConnected || isBehindWindow(body) || !text.undo()) return false;
  text.restoreSelection();
  body.scrollIntoView({ block: 'nearest' });
  return true;
}
