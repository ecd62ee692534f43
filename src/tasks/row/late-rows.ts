import './late-rows.css';
import { buildElement } from '#foundation/ui/element.ts';
import { nearPart, standingDiv } from '#foundation/ui/parts.ts';

const stretchLength = 10;
/** More rows than these are not in sight at first. */
const likelyInSight = 20;
const usualRowPx = 56;

/**
 * Draws the rows of a list; of a long one in stretches, each as it comes near what the window shows. Of a very long one
 * the stretches are drawn in stretches themselves: each that the page has costs a little at every change.
 */
export function drawStretches<Item>(
  key: string,
  items: readonly Item[],
  draw: (items: readonly Item[]) => HTMLElement[],
): HTMLElement[] {
  if (items.length <= likelyInSight) return draw(items);
  const longest = stretchLength * stretchLength;
  return items.length <= longest
    ? cutUp(key, items, stretchLength, (some) => standingDiv('row-stretch', draw(some)))
    : cutUp(key, items, longest, (some, part) => standingDiv('', drawStretches(part, some, draw)));
}

function cutUp<Item>(
  key: string,
  items: readonly Item[],
  length: number,
  draw: (items: readonly Item[], key: string) => HTMLElement,
): HTMLElement[] {
  return Array.from({ length: Math.ceil(items.length / length) }, (_, at) => {
    const some = items.slice(at * length, (at + 1) * length);
    const part = `${key}:${at}`;
    return nearPart(
      part,
      at * length < likelyInSight,
      () => draw(some, part),
      () => buildElement('div', { class: 'is-late', style: { height: `${some.length * usualRowPx}px` } }),
    );
  });
}
