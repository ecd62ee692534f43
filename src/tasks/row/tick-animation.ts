import { recordById } from '#foundation/records.ts';
import { prefersReducedMotion } from '#foundation/ui/reduced-motion.ts';
import { moveRows } from '#foundation/ui/row-glides.ts';
import { keepRowsStill, leaveRow } from '#foundation/ui/row-moves.ts';
import { sayAloud } from '#foundation/ui/screen-reader.ts';
import { ignoreSecondPress } from '#foundation/ui/second-press.ts';
import { playSound } from '#foundation/ui/sounds.ts';
import { announceChange } from '#shell/changes-after-animation.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { makeTickMark } from './tick-marks.ts';

const drawMs = 300;
const strikeMs = 360;
const leaveMs = 300;
const collapseMs = 200;

const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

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

/**
 * Marks an open task done from its row, after animating the tick. Then the title is struck through, or the row leaves
 * if done tasks are not shown.
 */
export async function tickTaskAnimated(
  store: PlanStore,
  taskId: string,
  row: HTMLElement,
  doneVisible: boolean,
): Promise<void> {
  if (row.classList.contains('is-ticking')) return;
  ignoreSecondPress();
  if (doneVisible) keepRowsStill();
  else leaveRow(row);
  playSound('complete', store.data.settings);
  const finish = announceChange(() => {
    const isMarked = markTaskDone(store, taskId);
    // This must be announced, because the row disappears or the focus moves to the next one.
    if (isMarked) sayAloud(() => `Marked done: ${recordById(store.data.tasks, taskId)?.title ?? ''}`);
  });
  row.querySelector('.tick')?.replaceChildren(makeTickMark());
  row.classList.add('is-ticking', doneVisible ? 'is-fading' : 'is-leaving');
  if (!prefersReducedMotion()) {
    await wait(drawMs);
    if (row.isConnected) await wait(doneVisible ? strikeMs : leaveMs + collapseMs);
  }
  moveRows(row, finish);
}

/**
 * For a row that shows by itself what its tick changes. To be called just before the change. Returns false if the row has
 * only just been ticked: whoever presses twice means one tick.
 */
export function tickInPlace(row: HTMLElement): boolean {
  if (row.classList.contains('is-ticking')) return false;
  keepRowsStill(row);
  row.classList.add('is-ticking');
  setTimeout(() => row.classList.remove('is-ticking'), drawMs + strikeMs);
  ignoreSecondPress();
  return true;
}

/** For a tick whose row leaves its list at once. To be called just before the change. */
export function leaveByTick(tick: Element): void {
  leaveRow(tick)?.classList.add('is-ticking');
}
