import { makeDiv } from '#foundation/ui/element.ts';
import { lineAt } from './lines.ts';

/** Scrolls just as far as needed to show the line with the caret. */
function showLine(body: HTMLElement): void {
  const selection = getSelection();
  const place = selection?.focusNode;
  if (!place || !body.contains(place)) return;
  const caret = new Range();
  caret.setStart(place, selection.focusOffset);
  const seen = caret.getClientRects()[0];
  if (!seen) {
    // An empty line has no rectangle of its own.
    lineAt(body, place)?.scrollIntoView({ block: 'nearest' });
    return;
  }
  // A paragraph can be taller than the visible area. So a temporary element at the height of the caret is scrolled into
  // view.
  const mark = makeDiv('');
  body.after(mark);
  const { top } = mark.getBoundingClientRect();
  mark.style.translate = `0 ${seen.top - top}px`;
  mark.style.scrollMarginBottom = `${seen.height}px`;
  mark.scrollIntoView({ block: 'nearest' });
  mark.remove();
}

/** Keeps the current line in sight, below the toolbar and above the on-screen keyboard. */
export function keepLineInSight(body: HTMLElement): void {
  const { classList } = document.documentElement;
  const seen = window.visualViewport;
  const onResize = () => showLine(body);
  body.addEventListener('focus', () => {
    classList.add('is-writing');
    seen?.addEventListener('resize', onResize);
  });
  body.addEventListener('blur', () => {
    classList.remove('is-writing');
    seen?.removeEventListener('resize', onResize);
  });
}
