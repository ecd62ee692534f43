import { answer, Changes, noteRead } from '#foundation/reads.ts';
import { currentDragItem } from '#foundation/ui/drag.ts';
import { drawWaiting } from '#foundation/ui/parts.ts';
import { swipeLockPx } from '#foundation/ui/swipe.ts';
import { onTouchDrop } from '#foundation/ui/touch-drag.ts';
import { onLeavePage } from '#shell/cells.ts';
import type { PlanStore } from '#store/plan-store.ts';

const longPressMs = 500;

/** The task rows that can be seen, in page order; a task that stands in several places counts in each. */
export const taskRowSelector = 'main [data-task]';

const picked = new Set<string>();
const changes = new Changes();
let anchor: string | null = null;

// A redraw takes the pressed row away before the finger leaves, so this is no state of a row.
let isAfterLongPress = false;

/** The picked tasks in the order of the plan; those that are gone are forgotten. */
export function selectedTaskIds(store: Pick<PlanStore, 'data'>): string[] {
  noteRead(changes);
  if (picked.size === 0) return [];
  const ids = store.data.tasks.flatMap(({ id }) => (picked.has(id) ? id : []));
  picked.clear();
  for (const id of ids) picked.add(id);
  return ids;
}

export function isTaskPicked(id: string): boolean {
  noteRead(changes);
  return picked.has(id);
}

export function pickedTaskCount(): number {
  noteRead(changes);
  return picked.size;
}

export function toggleTaskPicked(id: string): void {
  if (!picked.delete(id)) picked.add(id);
  changes.note();
}

/** Forgets the picked tasks; the anchor of ranges stays. */
export function clearTaskSelection(): void {
  if (picked.size === 0) return;
  picked.clear();
  changes.note();
}

/** The task that the next range begins at. */
export function selectionAnchor(): string | null {
  return anchor;
}

export function setSelectionAnchor(id: string | null): void {
  anchor = id;
}

function pickAsAnchor(id: string): void {
  toggleTaskPicked(id);
  anchor = id;
}

/** Picks all rows from the anchor to a task; nothing that was picked is let go. */
export function extendTaskSelection(id: string): void {
  const rows = () => [...document.querySelectorAll<HTMLElement>(taskRowSelector)];
  const [first, last] = rows().filter(({ dataset }) => dataset.task === anchor || dataset.task === id);
  // Of a long list only what came near the window is drawn, and all that lies between is meant.
  if (first && last) drawWaiting((waiting) => isBetween(waiting, first, last));
  const ids = rows().map((row) => row.dataset.task);
  const from = anchor === null ? -1 : ids.indexOf(anchor);
  const to = ids.indexOf(id);
  if (from < 0 || to < 0) {
    pickAsAnchor(id);
    return;
  }
  for (const each of ids.slice(Math.min(from, to), Math.max(from, to) + 1)) if (each) picked.add(each);
  changes.note();
  anchor = id;
}

function isBetween(element: Element, first: Element, last: Element): boolean {
  return (
    (first.compareDocumentPosition(element) & Node.DOCUMENT_POSITION_FOLLOWING) !== 0 &&
    (last.compareDocumentPosition(element) & Node.DOCUMENT_POSITION_PRECEDING) !== 0
  );
}

const isFingerScreen = () => matchMedia('(pointer: coarse)').matches;

/** Whether an event is for a part of a row that picking leaves alone. */
function isOn(event: Event, selector: string): boolean {
  return event.target instanceof Element && event.target.closest(selector) !== null;
}

/** What a click on a row picks, if it is one that picks. */
function pickByClick(event: MouseEvent, id: string): (() => void) | undefined {
  if (event.ctrlKey || event.metaKey) return () => pickAsAnchor(id);
  if (event.shiftKey) return () => extendTaskSelection(id);
  if (picked.size > 0 && isFingerScreen() && !isOn(event, '.tick')) return () => pickAsAnchor(id);
  return undefined;
}

function bindLongPress(row: HTMLElement, onLongPress: () => void): void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let start: Touch | undefined;
  const cancel = () => {
    clearTimeout(timer);
    timer = undefined;
  };
  row.addEventListener(
    'touchstart',
    (event) => {
      cancel();
      start = event.touches[0];
      if (event.touches.length !== 1 || isOn(event, '.prio-star')) return;
      timer = setTimeout(() => {
        timer = undefined;
        onLongPress();
      }, longPressMs);
    },
    { passive: true },
  );
  row.addEventListener(
    'touchmove',
    (event) => {
      const touch = event.touches[0];
      // No finger lies quite still.
      const moved =
        !touch ||
        !start ||
        Math.hypot(touch.clientX - start.clientX, touch.clientY - start.clientY) >= swipeLockPx;
      if (moved) cancel();
    },
    { passive: true },
  );
  row.addEventListener('touchend', cancel);
  row.addEventListener('touchcancel', cancel);
  // Where a long press begins a drag or opens a menu, it picks instead.
  const keepPress = (event: Event) => {
    if (timer === undefined && !isAfterLongPress) return;
    event.preventDefault();
    event.stopPropagation();
  };
  row.addEventListener('dragstart', keepPress, true);
  row.addEventListener('contextmenu', keepPress, true);
}

/**
 * Lets a row be picked for bulk actions: by a click with Ctrl, Cmd or Shift, by a long press, and by a tap while
 * something is picked already.
 */
export function bindTaskSelection(row: HTMLElement, taskId: string): void {
  row.dataset.task = taskId;
  row.classList.toggle(
    'picked',
    answer(() => isTaskPicked(taskId)),
  );

  row.addEventListener(
    'pointerdown',
    () => {
      isAfterLongPress = false;
    },
    true,
  );
  row.addEventListener('mousedown', (event) => {
    // It would mark the text from the last click on.
    if (event.shiftKey) event.preventDefault();
  });
  row.addEventListener(
    'click',
    (event) => {
      const wasLongPress = isAfterLongPress;
      isAfterLongPress = false;
      if (isOn(event, '.prio-star')) return;
      const pick = wasLongPress ? () => {} : pickByClick(event, taskId);
      if (!pick) return;
      event.preventDefault();
      event.stopPropagation();
      pick();
    },
    true,
  );
  bindLongPress(row, () => {
    isAfterLongPress = true;
    pickAsAnchor(taskId);
    // Nothing is drawn again under the finger.
    row.classList.toggle('picked', isTaskPicked(taskId));
    try {
      navigator.vibrate?.(15);
    } catch {
      // Some browsers refuse; the pick can be seen.
    }
  });
}

onLeavePage(() => {
  clearTaskSelection();
  setSelectionAnchor(null);
});

// Resting on a task picks it; carried on from there and dropped, it was not meant to stay picked.
onTouchDrop(() => {
  const item = currentDragItem();
  if (item?.kind === 'task' && picked.size === 1) toggleTaskPicked(item.id);
});
