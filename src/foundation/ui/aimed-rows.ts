import { rowMark } from './held-rows.ts';
import { controls } from './pointer-press.ts';
import { expectMoves } from './second-press.ts';
import { isBehindWindow, isWindowOpen } from './windows.ts';

// A hand that has set out keeps its aim. So when rows have moved in the meantime, a press is for the row that the person
// saw in its place.

/** A row on the screen, and where it was at some moment. */
export interface RowPlace {
  readonly row: HTMLElement;
  readonly box: DOMRect;
}

const rowsOnPage = `[${rowMark}]`;

/** All rows that are visible now. */
export function rowsInSight(): RowPlace[] {
  return [...document.querySelectorAll<HTMLElement>(rowsOnPage)].flatMap((row) => {
    const box = row.getBoundingClientRect();
    return box.bottom > 0 && box.top < innerHeight ? { row, box } : [];
  });
}

/** The rows where the person saw them last, until when a press is for them, and when the last press began. */
let seen: readonly RowPlace[] = [];
let aimedUntil = Number.NEGATIVE_INFINITY;
let pressedAt = Number.NEGATIVE_INFINITY;
/** The record of the row that was pressed last. */
let lastPressed: string | undefined;

/** To be called when rows leave their places. `forMs` is how long people still press where they were. */
export function aimAtFormerPlaces(places: readonly RowPlace[], forMs: number): void {
  // Nobody has seen the rows move that are behind a window.
  if (isWindowOpen() && places.every(({ row }) => isBehindWindow(row))) return;
  seen = places;
  expectMoves();
  aimedUntil = Number.POSITIVE_INFINITY;
  // On a busy page, the person sees them move later.
  requestAnimationFrame(() =>
    requestAnimationFrame(() => {
      aimedUntil = performance.now() + forMs;
    }),
  );
}

/** The row itself, or the nearest one that stands for the same record. */
function rowNow({ row, box }: RowPlace): HTMLElement | undefined {
  const { record } = row.dataset;
  if (row.isConnected || !record) return row;
  const distance = (each: Element) => Math.abs(each.getBoundingClientRect().top - box.top);
  const same = document.querySelectorAll<HTMLElement>(`${rowsOnPage}[data-record="${CSS.escape(record)}"]`);
  return [...same].sort((one, other) => distance(one) - distance(other))[0];
}

function wayFrom({ left, top }: DOMRect, row: HTMLElement): { x: number; y: number } {
  const now = row.getBoundingClientRect();
  return { x: now.left - left, y: now.top - top };
}

function pressWhatWasThere(event: MouseEvent): void {
  const { target, detail, clientX: x, clientY: y, ctrlKey, metaKey, shiftKey } = event;
  // A click with detail 0 comes from a key or from code.
  if (detail === 0 || !(target instanceof Element)) return;
  const pressed = target.closest<HTMLElement>(rowsOnPage);
  const isAt = ({ left, right, top, bottom }: DOMRect) => x >= left && x < right && y >= top && y < bottom;
  // A row can contain others.
  const former =
    pressedAt <= aimedUntil ? seen.findLast(({ row, box }) => isAt(box) && !isBehindWindow(row)) : undefined;
  const row = former && rowNow(former);
  const isOnRows = pressed || (row && (target.contains(row) || !target.closest(controls)));
  const way = row && wayFrom(former.box, row);
  if (!isOnRows || !former || (way && Math.hypot(way.x, way.y) < 1)) {
    lastPressed = pressed?.dataset.record;
    return;
  }
  event.preventDefault();
  event.stopImmediatePropagation();
  if (!row || !way) return;
  const { record } = row.dataset;
  const there = document.elementsFromPoint(x + way.x, y + way.y);
  // Nobody means to take back what they have just ticked.
  if (record === undefined || record !== lastPressed) {
    // A row that is a single button may have become narrower.
    const meant = row instanceof HTMLButtonElement ? row : there.find((each) => row.contains(each));
    const keys = { ctrlKey, metaKey, shiftKey };
    meant?.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true, ...keys }));
  }
  lastPressed = record;
}

if (typeof window !== 'undefined') {
  const notePress = ({ timeStamp }: Event) => {
    pressedAt = timeStamp;
  };
  window.addEventListener('pointerdown', notePress, { capture: true, passive: true });
  window.addEventListener('click', pressWhatWasThere, true);
  // Whoever goes to another page or scrolls looks at what comes. A finger that scrolls is no longer a press.
  for (const type of ['hashchange', 'wheel', 'pointercancel'] as const) {
    window.addEventListener(type, () => (seen = []), { capture: true, passive: true });
  }
}
