import './long-lists.css';
import { buildElement } from '#foundation/ui/element.ts';
import { nearPart, standingDiv } from '#foundation/ui/parts.ts';

const shortestStretch = 5;
/** The height of the part of a list that is probably visible at first. */
const likelyInSightPx = 840;
const usualRowPx = 56;

/** The newest items of each stretch, which may not have been drawn yet. */
const itemsOf = new WeakMap<Element, readonly { id?: string }[]>();

/** Whether an element is a stretch of a long list with one of these items. */
export function isStretchWith(ids: ReadonlySet<string | undefined>, element: Element): boolean {
  return itemsOf.get(element)?.some(({ id }) => ids.has(id)) ?? false;
}

/**
 * Draws the rows of a list. A long list is divided into stretches, which are only drawn when they come near the visible
 * part. Each stretch has a small cost at every change, so stretches further down are longer, and are divided again when
 * they are drawn. `rowPx` is the usual height of a row.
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
    const place = () =>
      buildElement('div', {
        class: 'is-undrawn',
        style: { height: `${some.length * rowPx}px` },
        dataset: { undrawnRows: String(some.length) },
      });
    const isLikelyNear = isTop && from < likelyInSight;
    const stretch = nearPart(part, isLikelyNear, some.length <= likelyInSight ? rows : further, place);
    itemsOf.set(stretch, some as readonly { id?: string }[]);
    stretches.push(stretch);
  }
  return stretches;
}
