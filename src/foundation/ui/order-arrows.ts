import { makeButton, makeSpan } from './element.ts';
import { keepUnderPointer } from './under-pointer.ts';

/** The buttons that move a row up and down. `at` is its index, and `count` the number of rows. */
export function orderArrows(
  label: string,
  at: number,
  count: number,
  move: (step: 1 | -1) => void,
): HTMLElement {
  const arrow = (sign: string, way: string, step: 1 | -1) => {
    const button = makeButton('icon-btn', () => keepUnderPointer(button, () => move(step)), sign);
    button.title = `Move ${way}`;
    button.ariaLabel = `Move ${label} ${way}`;
    button.disabled = at + step < 0 || at + step >= count;
    return button;
  };
  return makeSpan('', arrow('↑', 'up', -1), arrow('↓', 'down', 1));
}
