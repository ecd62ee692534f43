import { recordById } from '#foundation/records.ts';
import { drawUnexpected } from '#foundation/ui/late-press.ts';
import { afterPointerUp } from '#foundation/ui/pointer-press.ts';
import { afterWriting, drawNow, keepSteady } from '#foundation/ui/redraw.ts';
import { sayAloud } from '#foundation/ui/screen-reader.ts';
import { playSound } from '#foundation/ui/sounds.ts';
import { isUnderWindow } from '#foundation/ui/windows.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { landRows } from './row-landing.ts';

/** Marks a task done or not done, unless it is so already. Returns whether that has changed it. */
export function setTaskDone(store: PlanStore, taskId: string, isDone = true): boolean {
  const status = recordById(store.data.tasks, taskId)?.status;
  if (!status || (status === 'done') === isDone) return false;
  store.toggleTaskDone(taskId);
  return true;
}

/** The same with what is heard of it. Call it for a press on a tick. */
export function tickTask(store: PlanStore, taskId: string, isDone: boolean): void {
  if (!setTaskDone(store, taskId, isDone) || !isDone) return;
  playSound('complete', store.data.settings);
  // This must be announced, because the row disappears or the focus moves to the next one.
  sayAloud(() => `Marked done: ${recordById(store.data.tasks, taskId)?.title ?? ''}`);
}

/** How long the hand must have rested before ticked rows move, in milliseconds. */
const restMs = 3_000;

/** The rows that keep their places since their tick was pressed, each with what shows it as it was drawn. */
const pressed = new Map<HTMLElement, () => void>();
let timer: ReturnType<typeof setTimeout> | undefined;

function awaitRest(): void {
  clearTimeout(timer);
  timer = setTimeout(() => {
    timer = undefined;
    // What is open beside one of the rows, such as a menu, would then belong to another one.
    if ([...pressed.keys()].some(isUnderWindow)) awaitRest();
    // Another row may be ticked by the press that this waits for.
    else afterPointerUp(() => timer ?? drawNow());
  }, restMs);
}

if (typeof window !== 'undefined') {
  for (const type of ['pointerdown', 'pointermove'] as const) {
    window.addEventListener(type, () => timer && awaitRest(), { capture: true, passive: true });
  }
}

function moveRows(draw: () => void): void {
  clearTimeout(timer);
  timer = undefined;
  const rows = [...pressed];
  pressed.clear();
  landRows(new Set(rows.map(([row]) => row)), () => {
    drawUnexpected(draw);
    // What is still there then was refused, unless the next tick keeps it in its place.
    afterWriting(() => {
      for (const [row, reset] of rows) {
        if (timer && row.isConnected) pressed.set(row, reset);
        else if (row.isConnected) reset();
      }
    });
  });
}

/** A tick and its row. */
interface Tick {
  row: () => HTMLElement;
  /** Whether the row is drawn as done. */
  isDone?: boolean;
  /** Shows the row as done or not done. */
  show: (isDone: boolean) => void;
  change: (isDone: boolean) => void;
}

/**
 * Returns what a press on a tick does: it makes the change at once, and another press takes that back. But the rows
 * keep their places until the hand has rested, and then move together. Otherwise a press would reach the neighbour of
 * the row that it was aimed at.
 */
export function tickPress({ row, isDone = false, show, change }: Tick): () => void {
  let isShownDone = isDone;
  const showAs = (next: boolean) => {
    isShownDone = next;
    show(next);
  };
  return () => {
    const element = row();
    keepSteady(element, moveRows);
    showAs(!isShownDone);
    element.classList.add('just-ticked');
    pressed.set(element, () => showAs(isDone));
    change(isShownDone);
    awaitRest();
  };
}
