import './late-rows.css';
import { buildElement } from '#foundation/ui/element.ts';
import { nearPart, standingDiv } from '#foundation/ui/parts.ts';

const stretchLength = 20;
const usualRowPx = 56;

/** Draws the rows of a list; of a long one in stretches, each as it comes near what the window shows. */
export function drawStretches<Item>(
  key: string,
  items: readonly Item[],
  draw: (items: readonly Item[]) => HTMLElement[],
): HTMLElement[] {
  if (items.length <= 2 * stretchLength) return draw(items);
  return Array.from({ length: Math.ceil(items.length / stretchLength) }, (_, at) => {
    const some = items.slice(at * stretchLength, (at + 1) * stretchLength);
    return nearPart(
      `${key}:${at}`,
      at === 0,
      () => standingDiv('row-stretch', draw(some)),
      () => buildElement('div', { class: 'is-late', style: { height: `${some.length * usualRowPx}px` } }),
    );
  });
}
