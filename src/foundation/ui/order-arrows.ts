import { makeButton, makeSpan } from './element.ts';
import { expectMoves, forgetPress } from './second-press.ts';

/** For how long a press in the same place still means what was moved from there, in milliseconds. */
const againMs = 2_000;
const samePlacePx = 16;

/**
 * Moves a row or column by a press of its button. Something else then comes under the pointer, so further presses there
 * move the same one on. `move` must start from what is stored.
 */
export function moveByPress(press: MouseEvent, move: () => void): void {
  move();
  // A click with detail 0 comes from a key or from code.
  if (press.detail === 0) return;
  forgetPress();
  expectMoves();
  const onNext = (next: MouseEvent) => {
    const isThere = Math.hypot(next.x - press.x, next.y - press.y) <= samePlacePx;
    if (next.detail === 0 || !isThere || next.timeStamp > press.timeStamp + againMs) return;
    next.preventDefault();
    next.stopImmediatePropagation();
    moveByPress(next, move);
  };
  window.addEventListener('click', onNext, { capture: true, once: true });
}

/** The buttons that move a row up and down. `at` is its index, and `count` the number of rows. */
export function orderArrows(
  label: string,
  at: number,
  count: number,
  move: (step: 1 | -1) => void,
): HTMLElement {
  const arrow = (sign: string, way: string, step: 1 | -1) => {
    const button = makeButton('icon-btn', (press) => moveByPress(press, () => move(step)), sign);
    button.title = `Move ${way}`;
    button.ariaLabel = `Move ${label} ${way}`;
    button.disabled = at + step < 0 || at + step >= count;
    return button;
  };
  return makeSpan('', arrow('↑', 'up', -1), arrow('↓', 'down', 1));
}
