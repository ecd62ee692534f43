import { lineAt } from './lines.ts';

/** Scrolls to the line with the caret, as far as it takes to see it. */
function showLine(body: HTMLElement): void {
  const place = getSelection()?.focusNode;
  if (place && body.contains(place)) lineAt(body, place)?.scrollIntoView({ block: 'nearest' });
}

/** Keeps the line that is written in above the tools at the foot, and above the keyboard that comes up with them. */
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
