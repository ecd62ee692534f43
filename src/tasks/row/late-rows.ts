import './late-rows.css';
import { buildElement } from '#foundation/ui/element.ts';
import { nearPart, standingDiv } from '#foundation/ui/parts.ts';

const shortestStretch = 5;
/** What lies further down in a list is not in sight at first. */
const likelyInSightPx = 840;
const usualRowPx = 56;

/**
 * Draws the rows of a list; of a long one in stretches, each as it comes near what the window shows. Each stretch costs a
 * little at every change, so that those further down are longer: they are drawn in stretches themselves. `rowPx` says how
 * high a row is.
 */
export function drawStretches<Item>(
  key: string,
  items: readonly Item[],
  draw: (items: readonly Item[]) => HTMLElement[],
  rowPx = usualRowPx,
  isTop = true,
): HTMLElement[] {
  const likelyInSight = Math.round(likelyInSightPx / rowPx);
  if (items.length <= likelyInSight) return draw(items);
  const stretches: HTMLElement[] = [];
  for (let from = 0, to = 0; from < items.length; from = to) {
    to = from + Math.max(shortestStretch, Math.round(from / 2));
    const some = items.slice(from, to);
    const part = `${key}:${from}`;
    const rows = () => standingDiv('row-stretch', draw(some));
    const further = () => standingDiv('', drawStretches(part, some, draw, rowPx, false));
    stretches.push(
      nearPart(part, isTop && from < likelyInSight, some.length <= likelyInSight ? rows : further, () =>
        buildElement('div', { class: 'is-late', style: { height: `${some.length * rowPx}px` } }),
      ),
    );
  }
  return stretches;
}
