import { recordById } from '#foundation/records.ts';
import { afterPointerUp } from '#foundation/ui/pointer-press.ts';
import { prefersReducedMotion } from '#foundation/ui/reduced-motion.ts';
import { sayAloud } from '#foundation/ui/screen-reader.ts';
import { playSound } from '#foundation/ui/sounds.ts';
import { announceChange } from '#shell/changes-after-animation.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { landRows } from './row-landing.ts';
import { makeTickMark } from './tick-marks.ts';

let justTickedTask: string | undefined;

/** Remembers a task that was just reopened by its tick, so that its next row animates the tick. */
export function noteJustTicked(taskId: string): void {
  justTickedTask = taskId;
}

/** Whether a task was just reopened by its tick. Returns true only once. */
export function takeJustTicked(taskId: string): boolean {
  const isJustTicked = justTickedTask === taskId;
  if (isJustTicked) justTickedTask = undefined;
  return isJustTicked;
}

/**
 * Marks a task done, unless this has already happened through another row or another device. Returns whether it did.
 */
export function markTaskDone(store: PlanStore, taskId: string): boolean {
  const status = recordById(store.data.tasks, taskId)?.status;
  if (!status || status === 'done') return false;
  store.toggleTaskDone(taskId);
  return true;
}

/** How long a row shows its tick before it moves, in milliseconds. A finger that goes on to the next row isn't seen. */
const tickMs = { mouse: 800, finger: 1_500 };

/** The rows that were ticked lately, and what they are waiting to change. */
let ticked: { row: HTMLElement; change: () => void }[] = [];
let timer: ReturnType<typeof setTimeout> | undefined;
let waitMs = tickMs.mouse;

/** Moves the ticked rows when the hand has rested. */
function awaitRest(): void {
  clearTimeout(timer);
  timer = setTimeout(() => {
    timer = undefined;
    afterPointerUp(moveTicked);
  }, waitMs);
}

if (typeof window !== 'undefined') {
  const notePointer = ({ pointerType }: PointerEvent) => {
    waitMs = pointerType === 'touch' ? tickMs.finger : tickMs.mouse;
    if (timer !== undefined) awaitRest();
  };
  for (const type of ['pointerdown', 'pointermove'] as const) {
    window.addEventListener(type, notePointer, { capture: true, passive: true });
  }
}

function moveTicked(): void {
  // Another row was ticked by the press that this has waited for.
  if (timer !== undefined) return;
  const due = ticked;
  ticked = [];
  const rows = due.map(({ row }) => row);
  landRows(rows, () => {
    for (const { change } of due) change();
  });
  // What is still there was refused, or was taken back before.
  for (const row of rows) row.classList.remove('is-ticking', 'is-striking', 'is-leaving');
}

/**
 * Shows the tick of a row, and makes its change after that. The row stays in its list or leaves it. Rows that are ticked one
 * after the other move together, because otherwise a press would reach the neighbour of the row it was aimed at.
 */
export function tickRow(row: HTMLElement, stays: boolean, change: () => void): void {
  if (row.classList.contains('is-ticking')) return;
  row.querySelector('.tick')?.replaceChildren(makeTickMark());
  row.classList.add('is-ticking', stays ? 'is-striking' : 'is-leaving');
  ticked.push({ row, change: announceChange(change) });
  if (!prefersReducedMotion()) awaitRest();
  else moveTicked();
}

/** Marks an open task done from its row, after animating the tick. */
export function tickTaskAnimated(
  store: PlanStore,
  taskId: string,
  row: HTMLElement,
  doneVisible: boolean,
): void {
  if (row.classList.contains('is-ticking')) return;
  playSound('complete', store.data.settings);
  tickRow(row, doneVisible, () => {
    const isMarked = markTaskDone(store, taskId);
    // This must be announced, because the row disappears or the focus moves to the next one.
    if (isMarked) sayAloud(() => `Marked done: ${recordById(store.data.tasks, taskId)?.title ?? ''}`);
  });
}
