import './late-rows.css';
import { makeDiv } from '#foundation/ui/element.ts';

// A board can hold more than the window shows of it. What can be seen is drawn at once; the rest follows in small
// portions, so that neither a press nor a drop waits for it.

interface LateRows {
  column: HTMLElement;
  draw: () => void;
}

// So many rows take no time that anybody notices, whether one board has them or several on a page.
export const drawnAtOnce = 120;
const stretchLength = 40;
const portionMs = 6;

// By strip and column: a new drawing of a column takes the place of one that was never finished.
const waiting = new Map<string, LateRows>();
let isScheduled = false;
/** How many rows were drawn at once since the running code began. */
let drawnNow = 0;

function drawPortion(): void {
  isScheduled = false;
  const until = performance.now() + portionMs;
  for (const [key, { draw }] of waiting) {
    if (performance.now() > until) break;
    waiting.delete(key);
    draw();
  }
  schedule();
}

function schedule(): void {
  if (isScheduled || waiting.size === 0) return;
  isScheduled = true;
  setTimeout(drawPortion);
}

function drawRowsLater(key: string, column: HTMLElement, draw: () => void): void {
  column.classList.add('is-late');
  waiting.set(key, { column, draw });
  schedule();
}

/**
 * Has so many rows of a column drawn, out of all in its board: soon, or as soon as it is in sight, where the board or
 * the boards before it on the page hold many.
 */
export function drawRows(
  { rows, total }: { rows: number; total: number },
  key: string,
  column: HTMLElement,
  draw: () => void,
): void {
  if (Math.max(total, drawnNow + rows) > drawnAtOnce) {
    drawRowsLater(key, column, draw);
    return;
  }
  if (drawnNow === 0) queueMicrotask(() => (drawnNow = 0));
  drawnNow += rows;
  draw();
}

/** Draws a long list in stretches, the first of them at once. */
export function drawStretches<Item>(
  key: string,
  items: Item[],
  draw: (items: Item[]) => HTMLElement[],
): HTMLElement[] {
  if (items.length <= 2 * stretchLength) return draw(items);
  return Array.from({ length: Math.ceil(items.length / stretchLength) }, (_, at) => {
    const stretch = makeDiv('row-stretch');
    const fill = () => stretch.append(...draw(items.slice(at * stretchLength, (at + 1) * stretchLength)));
    if (at === 0) fill();
    else drawRowsLater(`${key}:${at}`, stretch, fill);
    return stretch;
  });
}

/** Draws the rows that wait in the columns which `isNeeded` picks. */
export function drawRowsNow(isNeeded: (column: HTMLElement) => boolean): void {
  for (const [key, { column, draw }] of waiting) {
    if (!isNeeded(column)) continue;
    waiting.delete(key);
    draw();
  }
}

/** Whether any of an element is in the window. */
export function isInSight(element: HTMLElement): boolean {
  const { left, top, right, bottom } = element.getBoundingClientRect();
  return element.isConnected && right > 0 && bottom > 0 && left < innerWidth && top < innerHeight;
}
