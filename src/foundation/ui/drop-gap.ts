import { clearDropGaps } from './drag.ts';

type Point = Pick<MouseEvent, 'clientX' | 'clientY'>;

const isOnLineOf = (box: DOMRect, { top, bottom }: Pick<DOMRect, 'top' | 'bottom'>) =>
  box.top < bottom && box.bottom > top;

/** Whether some boxes are side by side like cards, not all below one another. */
function standBeside(boxes: readonly DOMRect[]): boolean {
  return boxes.some((box, at) => {
    const last = boxes[at - 1];
    return last !== undefined && box.left >= last.right && isOnLineOf(box, last);
  });
}

/**
 * The index of the gap at a point: the number of boxes before it. Boxes that are side by side are compared row by row.
 */
function gapIndex(boxes: readonly DOMRect[], isBeside: boolean, { clientX: x, clientY: y }: Point): number {
  const at = boxes.findIndex(({ top, bottom, height, left, width }) =>
    isBeside ? y < top || (y <= bottom && x < left + width / 2) : top + height / 2 > y,
  );
  return at < 0 ? boxes.length : at;
}

/**
 * Places the marker upright beside a card, halfway to the next one. It is positioned absolutely, so it takes up no cell
 * of a grid.
 */
function placeBeside(gap: HTMLElement, row: HTMLElement, isAfter: boolean): void {
  gap.classList.add('is-beside');
  gap.style.left = `${row.offsetLeft + (isAfter ? row.offsetWidth : 0)}px`;
  gap.style.top = `${row.offsetTop}px`;
  gap.style.height = `${row.offsetHeight}px`;
  gap.classList.toggle('is-after', isAfter);
}

/** A gap between the rows of a list. It has no mark if nothing would move by a drop into it. */
export interface DropGap {
  readonly index: number;
  readonly mark: Element | undefined;
}

/**
 * Marks the gap under the pointer if a drop into it `moves` anything, and returns it. While the pointer stays over the
 * `shown` gap, nothing changes, and `moves` isn't asked again.
 */
export function markDropGap(
  list: Element,
  rows: readonly HTMLElement[],
  boxOf: (row: HTMLElement) => DOMRect,
  point: Point,
  shown: DropGap | undefined,
  moves: (index: number) => boolean,
): DropGap {
  const boxes = rows.map(boxOf);
  const isBeside = standBeside(boxes);
  const index = gapIndex(boxes, isBeside, point);
  const last = rows[index - 1];
  const lastBox = boxes[index - 1];
  // The gap after the last card of a line is also that before the first card of the next line. It is marked on the line
  // that the pointer is on.
  const isAfter =
    isBeside &&
    lastBox !== undefined &&
    (index === rows.length || (point.clientY <= lastBox.bottom && point.clientY >= lastBox.top));
  if (index === shown?.index) {
    const { mark } = shown;
    if (!mark || (mark.isConnected && isAfter === mark.matches('.is-after'))) return shown;
  }
  clearDropGaps();
  if (!moves(index)) return { index, mark: undefined };
  const mark = document.createElement('div');
  mark.className = 'drop-gap';
  const row = isAfter ? last : rows[index];
  if (isBeside && row) placeBeside(mark, row, isAfter);
  if (isAfter) last?.after(mark);
  else if (row) row.before(mark);
  else list.append(mark);
  return { index, mark };
}
