// A board can hold more than the window shows of it. What can be seen is drawn at once; the rest follows in small
// portions, so that neither a press nor a drop waits for it.

interface LateRows {
  column: HTMLElement;
  draw: () => void;
}

const portionMs = 6;

// By strip and column: a new drawing of a column takes the place of one that was never finished.
const waiting = new Map<string, LateRows>();
let isScheduled = false;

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

/** Has the rows of a column drawn soon, or as soon as it is in sight. */
export function drawRowsLater(key: string, column: HTMLElement, draw: () => void): void {
  waiting.set(key, { column, draw });
  schedule();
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
