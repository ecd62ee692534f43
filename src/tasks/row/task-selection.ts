import { computed, Trigger, track } from '#foundation/signals.ts';
import { currentDragItem } from '#foundation/ui/drag.ts';
import { identify, standInFor } from '#foundation/ui/focus-after-redraw.ts';
import { drawWaiting } from '#foundation/ui/parts.ts';
import { afterPointerUp } from '#foundation/ui/pointer-press.ts';
import { drawNow } from '#foundation/ui/redraw.ts';
import { sayAloud } from '#foundation/ui/screen-reader.ts';
import { swipeLockPx } from '#foundation/ui/swipe.ts';
import { onTouchDrop } from '#foundation/ui/touch-drag.ts';
import { keepUnderPointer } from '#foundation/ui/under-pointer.ts';
import { onLeavePage } from '#shell/shell-state.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { isStretchWith } from './long-lists.ts';

const longPressMs = 500;

/** Finds the task rows on the page. A task that is shown in several places has several rows. */
export const taskRowSelector = 'main [data-task]';

const picked = new Set<string>();
const changes = new Trigger();
let anchor: string | null = null;

// Not stored per row, because a redraw can replace the pressed row before the finger leaves.
let isAfterLongPress = false;

/** The ids of the selected tasks in the order of the plan. Deleted tasks are removed from the selection. */
export function selectedTaskIds(store: Pick<PlanStore, 'data'>): string[] {
  track(changes);
  if (picked.size === 0) return [];
  const ids = store.data.tasks.flatMap(({ id }) => (picked.has(id) ? id : []));
  picked.clear();
  for (const id of ids) picked.add(id);
  return ids;
}

export function isTaskPicked(id: string): boolean {
  track(changes);
  return picked.has(id);
}

export function pickedTaskCount(): number {
  track(changes);
  return picked.size;
}

export function toggleTaskPicked(id: string): void {
  if (!picked.delete(id)) picked.add(id);
  changes.note();
}

/** Clears the selection. The anchor for ranges stays. */
export function clearTaskSelection(): void {
  if (picked.size === 0) return;
  picked.clear();
  changes.note();
}

/** The ids of the rows on the page, except for those in a folded column and the like. */
function shownIds(): string[] {
  const rows = [...document.querySelectorAll<HTMLElement>(taskRowSelector)];
  return rows.flatMap((row) => (row.checkVisibility() ? (row.dataset.task ?? []) : []));
}

/** Takes tasks out of the selection that the page doesn't show any more, so that nobody changes them unseen. */
export function unpickHidden(): void {
  if (picked.size === 0) return;
  // Far from the visible part, rows may still be missing, or stand where they were.
  drawWaiting((waiting) => waiting.querySelector('.picked') !== null || isStretchWith(picked, waiting));
  const shown = new Set(shownIds());
  for (const id of picked) if (!shown.has(id)) toggleTaskPicked(id);
}

/** The id of the task at which the next range starts. */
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

/** Selects all rows from the anchor to a task. Earlier selections stay. */
export function extendTaskSelection(id: string): void {
  // Rows that were ticked may still be in their old places.
  drawNow();
  const rows = [...document.querySelectorAll<HTMLElement>(taskRowSelector)];
  const [first, last] = rows.filter(({ dataset }) => dataset.task === anchor || dataset.task === id);
  // A long list has only drawn the rows near the visible part, but all rows in between must be selected.
  if (first && last) drawWaiting((waiting) => isBetween(waiting, first, last));
  const ids = shownIds();
  const from = anchor === null ? -1 : ids.indexOf(anchor);
  const to = ids.indexOf(id);
  if (from < 0 || to < 0) {
    pickAsAnchor(id);
    return;
  }
  for (const each of ids.slice(Math.min(from, to), Math.max(from, to) + 1)) picked.add(each);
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

/** Whether an event is on a part of a row that doesn't select it. */
function isOn(event: Event, selector: string): boolean {
  return event.target instanceof Element && event.target.closest(selector) !== null;
}

/** Whether a click is on the box between tick and title, which every row has while tasks are selected. */
function isOnBox(event: MouseEvent): boolean {
  const { currentTarget, clientX, detail } = event;
  const title = currentTarget instanceof Element && currentTarget.querySelector('.title');
  // A click by keyboard has no place.
  if (!title || detail === 0 || isOn(event, '.tick')) return false;
  return clientX < title.getBoundingClientRect().left;
}

/** The change to the selection that a click on a row makes, if it makes one. */
function pickByClick(event: MouseEvent, id: string): (() => void) | undefined {
  if (event.ctrlKey || event.metaKey) return () => pickAsAnchor(id);
  if (event.shiftKey) return () => extendTaskSelection(id);
  if (picked.size === 0) return undefined;
  return isOnBox(event) || (isFingerScreen() && !isOn(event, '.tick')) ? () => pickAsAnchor(id) : undefined;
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
      // A finger always moves a little.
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
  // A long press selects the row instead of starting a drag or opening the context menu.
  const keepPress = (event: Event) => {
    if (timer === undefined && !isAfterLongPress) return;
    event.preventDefault();
    event.stopPropagation();
  };
  row.addEventListener('dragstart', keepPress, true);
  row.addEventListener('contextmenu', keepPress, true);
}

/**
 * Lets a row be selected for bulk actions: by a click with Ctrl, Cmd or Shift, by a long press, or by a tap while other
 * rows are selected.
 */
export function bindTaskSelection(row: HTMLElement, taskId: string): void {
  row.dataset.task = taskId;
  const isPicked = computed(() => isTaskPicked(taskId));
  row.classList.toggle('picked', isPicked);
  if (isPicked) row.ariaDescription = 'Selected';
  const tellSelection = () =>
    sayAloud(() => {
      const now = picked.has(taskId) ? 'selected' : 'not selected';
      return `${row.ariaLabel ?? ''} ${now}${picked.size ? `, ${picked.size} selected` : ''}`;
    });

  row.addEventListener(
    'pointerdown',
    () => {
      isAfterLongPress = false;
    },
    true,
  );
  row.addEventListener('mousedown', (event) => {
    // Otherwise, the browser would select the text since the last click.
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
      // The boxes of the first selection leave less room for the titles, so that rows become taller.
      keepUnderPointer(row.querySelector<HTMLElement>('.tick') ?? row, pick);
      if (!wasLongPress) tellSelection();
    },
    true,
  );
  // Firefox doesn't say which keys are held while a button is pressed with the space bar.
  row.addEventListener('keydown', (event) => {
    const { target, key, ctrlKey, shiftKey, repeat } = event;
    if (key !== ' ' || !(ctrlKey || shiftKey) || !(target instanceof HTMLButtonElement)) return;
    event.preventDefault();
    if (!repeat)
      target.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true, ctrlKey, shiftKey }));
  });
  bindLongPress(row, () => {
    isAfterLongPress = true;
    pickAsAnchor(taskId);
    tellSelection();
    // Sets the class directly, because redraws wait until the finger has left.
    row.classList.toggle('picked', isTaskPicked(taskId));
    const held = identify(row.querySelector<HTMLElement>('.title') ?? row, document.body);
    afterPointerUp(() => {
      drawNow();
      // The bar for selected tasks may have come over this row and the next one, which is often selected, too.
      if (picked.size === 1 && picked.has(taskId))
        standInFor(held)?.closest(taskRowSelector)?.scrollIntoView({ block: 'nearest' });
    });
    try {
      navigator.vibrate?.(15);
    } catch {
      // Some browsers don't allow vibration. The selection is visible anyway.
    }
  });
}

onLeavePage(() => {
  clearTaskSelection();
  setSelectionAnchor(null);
});

// Resting a finger on a task selects it. If the task is then dragged and dropped, it shouldn't stay selected.
onTouchDrop(() => {
  const item = currentDragItem();
  if (item?.kind !== 'task' || picked.size !== 1 || !isTaskPicked(item.id)) return;
  toggleTaskPicked(item.id);
  // The class was set directly, so a redraw doesn't notice that the row still has it.
  for (const row of document.querySelectorAll(`${taskRowSelector}.picked`)) row.classList.remove('picked');
});
