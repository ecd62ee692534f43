import { recordById } from '#foundation/records.ts';
import { isFocusSeen, keepFocus, showFocus } from '#foundation/ui/focus.ts';
import { prefersReducedMotion } from '#foundation/ui/reduced-motion.ts';
import { sayAloud } from '#foundation/ui/screen-reader.ts';
import { playSound } from '#foundation/ui/sounds.ts';
import { announceChange } from '#shell/changes-after-animation.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { rememberPlaces } from './aimed-press.ts';
import { makeTickMark } from './tick-marks.ts';

const drawMs = 300;
const strikeMs = 360;
const leaveMs = 300;
const collapseMs = 200;
const landMs = 380;
const farthestPx = 1_500;
/** The longest delay until an animation starts. */
const startMs = 50;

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

/** A row and the visible rows below it in the same list. Only these move when the row leaves. */
function rowsFrom(row: HTMLElement): HTMLElement[] {
  const list = row.closest('.task-rows') ?? row.parentElement;
  const rows = [...(list?.querySelectorAll<HTMLElement>('.task') ?? [])];
  const rest = rows.slice(rows.indexOf(row));
  const end = rest.findIndex((each) => each.getBoundingClientRect().top > innerHeight);
  return end < 0 ? rest : rest.slice(0, end);
}

const glides = 'cubic-bezier(.2, .8, .2, 1)';
/**
 * How long the animation continues after the row has arrived. Cancelling it during this time costs one frame, but
 * letting it end would cost three.
 */
const restMs = 300;

/** Animates an element from `way` pixels below its place. */
function glideFrom(way: number, element: HTMLElement, ms: number): Animation {
  const duration = ms + restMs;
  const steps = [
    { transform: `translateY(${way}px)`, easing: glides },
    { transform: 'none', offset: ms / duration },
    { transform: 'none' },
  ];
  return element.animate(steps, { duration });
}

/**
 * Runs a change that moves rows, and animates the rows from their old positions. The page is only drawn once for this,
 * because the compositor does the rest.
 */
function glideRows(row: HTMLElement, ms: number, change: () => void): void {
  const topOf = (element: HTMLElement) => element.getBoundingClientRect().top;
  const wasFocusSeen = isFocusSeen();
  const before = new Map(rowsFrom(row).map((each) => [each, topOf(each)]));
  rememberPlaces(row);
  const main = row.closest<HTMLElement>('main');
  const glide = () => {
    const { task = '' } = row.dataset;
    // The row of the task itself was redrawn.
    const landed = document.querySelector<HTMLElement>(`main .task[data-task="${CSS.escape(task)}"]`);
    if (landed && !row.isConnected) before.set(landed, before.get(row) ?? topOf(landed));
    // All positions are measured before the first animation starts. Otherwise, each measurement would force a new
    // layout.
    const ways = [...before].map(([each, top]) => ({ each, way: each.isConnected ? top - topOf(each) : 0 }));
    const moving = ways.filter(({ way }) => Math.abs(way) >= 1 && Math.abs(way) <= farthestPx);
    // The focus is moved first, while the measured layout is still valid.
    queueMicrotask(() => {
      const movements = moving.map(({ each, way }) => glideFrom(way, each, ms));
      setTimeout(() => {
        for (const movement of movements) movement.cancel();
        // The focus ring is only shown now, because the focused row has just arrived.
        if (wasFocusSeen) showFocus();
      }, ms + startMs);
    });
  };
  const run = () => {
    change();
    queueMicrotask(glide);
  };
  // If the row has the focus, the focus is moved before the row is removed. Otherwise the browser would recalculate all
  // styles in the middle of the redraw.
  if (main && row.contains(document.activeElement)) keepFocus(main, run);
  else run();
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
  playSound('complete', store.data.settings);
  const finish = announceChange(() => {
    const isMarked = markTaskDone(store, taskId);
    // This must be announced, because the row disappears or the focus moves to the next one.
    if (isMarked) sayAloud(() => `Marked done: ${recordById(store.data.tasks, taskId)?.title ?? ''}`);
  });
  row.querySelector('.tick')?.replaceChildren(makeTickMark());
  row.classList.add('is-ticking');
  row.classList.toggle('is-fading', doneVisible);
  if (prefersReducedMotion()) {
    finish();
    return;
  }
  await wait(drawMs);
  if (!row.isConnected) {
    finish();
    return;
  }
  if (doneVisible) {
    await wait(strikeMs);
    glideRows(row, landMs, finish);
    return;
  }
  row.classList.add('is-leaving');
  await wait(leaveMs);
  glideRows(row, collapseMs, () => row.classList.add('is-collapsing'));
  await wait(collapseMs);
  // An empty section may disappear together with its last row.
  rememberPlaces(row);
  finish();
}
