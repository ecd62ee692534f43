import './order-rows.css';
import { buildSwitchSelect } from '#foundation/ui/choices.ts';
import { makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { orderArrows } from '#foundation/ui/order-arrows.ts';
import { swapWithNeighbour } from '#plan/document/neighbours.ts';

/** An item that can be moved within its list, and may be hidden. */
export interface OrderedRow {
  readonly id: string;
  readonly label: string;
  readonly hidden?: boolean | undefined;
  /** The current place of the item, in a word. */
  readonly place?: string;
  /** Shows or hides the item. Absent if the item can't be hidden. */
  readonly flip?: (() => void) | undefined;
}

/**
 * Moves an item past the next listed one. It skips items that aren't listed, because a press would otherwise seem to do
 * nothing.
 */
export function stepPast<Item extends { id: string }>(
  items: readonly Item[],
  id: string,
  step: 1 | -1,
  listed: readonly { id: string }[],
): Item[] | undefined {
  const from = items.findIndex((item) => item.id === id);
  const isPassed = (at: number) => at in items && !listed.some((row) => row.id === items[at]?.id);
  let to = from + step;
  while (isPassed(to)) to += step;
  return swapWithNeighbour(items, id, to - from);
}

/** Rows that can be moved up and down, and hidden. */
export function orderRows(
  rows: readonly OrderedRow[],
  move: (id: string, step: 1 | -1) => void,
): HTMLElement[] {
  return rows.map(({ id, label, hidden, place, flip }, at) =>
    makeDiv(
      hidden ? 'gs-order is-off' : 'gs-order',
      makeSpan('gs-order-name', label),
      makeSpan('gs-order-place', place),
      orderArrows(label, at, rows.length, (step) => move(id, step)),
      makeSpan(
        'gs-order-end',
        flip ? buildSwitchSelect({ label: `Show ${label}`, on: !hidden, flip }) : 'Yes',
      ),
    ),
  );
}
