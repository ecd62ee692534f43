import type { WrittenText } from './written-text.ts';

/** Whether a window that was opened since lies over what an element is in. */
function isBehindWindow(element: HTMLElement): boolean {
  const front = [...document.querySelectorAll('[aria-modal="true"]')].at(-1);
  return front !== undefined && !front.contains(element);
}

/**
 * Takes back the newest change of a text for a person who has left it, and brings them back there. Tells whether there
 * was one, in a text that they see.
 */
export function undoFromOutside(text: WrittenText): boolean {
  const { body } = text;
  if (!body.isConnected || isBehindWindow(body) || !text.undo()) return false;
  text.restoreSelection();
  body.scrollIntoView({ block: 'nearest' });
  return true;
}
