import { rowMark } from './held-rows.ts';
import { isWindowOpen } from './windows.ts';

// Rows can move while a window is open: what was ticked before closes up, and what is added comes in between. A finger that
// sets out as the window closes aims at the rows where they were before it. So it presses those.

/** For how long a press can have been aimed before the person saw the rows again, in milliseconds. */
const aimMs = 500;

interface Place {
  readonly row: HTMLElement;
  readonly box: DOMRect;
}

/** The rows as the person saw them last without a window. */
let before: readonly Place[] = [];
/** When the person could see them again. */
let seenAt = Number.NEGATIVE_INFINITY;

function notePlaces({ pointerType, timeStamp }: PointerEvent): void {
  // With a mouse, one sees what is under it before one presses.
  if (pointerType === 'mouse') before = [];
  else if (!isWindowOpen() && timeStamp > seenAt + aimMs) {
    const rows = document.querySelectorAll<HTMLElement>(`main [${rowMark}]`);
    before = [...rows].map((row) => ({ row, box: row.getBoundingClientRect() }));
  }
}

/** Whatever the person does in a window can close it. */
function noteWindow(): void {
  if (!isWindowOpen()) return;
  seenAt = Number.POSITIVE_INFINITY;
  requestAnimationFrame(() =>
    requestAnimationFrame(() => {
      seenAt = performance.now();
    }),
  );
}

/** The row itself, or the one that has replaced it in a redraw. */
function rowNow({ row }: Place): HTMLElement | null {
  const { record } = row.dataset;
  if (row.isConnected || !record) return row;
  return document.querySelector<HTMLElement>(`main [${rowMark}][data-record="${CSS.escape(record)}"]`);
}

function pressWhatWasThere(event: MouseEvent): void {
  const { target, detail, timeStamp, clientX: x, clientY: y } = event;
  // A click with detail 0 comes from a key or from code.
  if (detail === 0 || isWindowOpen() || timeStamp > seenAt + aimMs) return;
  if (!(target instanceof Element) || !target.closest('main')) return;
  const meant = before.find(({ box }) => x >= box.left && x < box.right && y >= box.top && y < box.bottom);
  const row = meant && rowNow(meant);
  if (!meant || row?.contains(target)) return;
  event.preventDefault();
  event.stopImmediatePropagation();
  if (!row) return;
  const { left, top } = row.getBoundingClientRect();
  const control = document.elementFromPoint(x + left - meant.box.left, y + top - meant.box.top);
  if (control && row.contains(control))
    control.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true }));
}

if (typeof window !== 'undefined') {
  window.addEventListener('click', pressWhatWasThere, true);
  window.addEventListener('pointerdown', notePlaces, { capture: true, passive: true });
  for (const type of ['click', 'keydown', 'popstate'] as const)
    window.addEventListener(type, noteWindow, true);
  window.addEventListener('hashchange', () => {
    before = [];
  });
}
