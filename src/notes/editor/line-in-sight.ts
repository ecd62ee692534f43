import { makeDiv } from '#foundation/ui/element.ts';
import { lineAt } from './lines.ts';

/** Scrolls to the line with the caret, as far as it takes to see it. */
function showLine(body: HTMLElement): void {
  const selection = getSelection();
  const place = selection?.focusNode;
  if (!place || !body.contains(place)) return;
  const caret = new Range();
  caret.setStart(place, selection.focusOffset);
  const seen = caret.getClientRects()[0];
  if (!seen) {
    // A blank line.
    lineAt(body, place)?.scrollIntoView({ block: 'nearest' });
    return;
  }
  // A paragraph can be taller than the room that is left: something as small as the caret is scrolled to in its place.
  const mark = makeDiv('');
  body.after(mark);
  const { top } = mark.getBoundingClientRect();
  mark.style.translate = `0 ${seen.top - top}px`;
  mark.style.scrollMarginBottom = `${seen.height}px`;
  mark.scrollIntoView({ block: 'nearest' });
  mark.remove();
}

/**
 * Keeps the line that is written in above the keyboard when that comes up, and above the tools, where they come with it
 * to the foot of the page.
 */
export function keepLineInSight(body: HTMLElement, toolsAtFoot: boolean): void {
  const { classList } = document.documentElement;
  const seen = window.visualViewport;
  const onResize = () => showLine(body);
  body.addEventListener('focus', () => {
    if (toolsAtFoot) classList.add('is-writing');
    seen?.addEventListener('resize', onResize);
  });
  body.addEventListener('blur', () => {
    if (toolsAtFoot) classList.remove('is-writing');
    seen?.removeEventListener('resize', onResize);
  });
}
