import { recordById } from '#foundation/records.ts';
import { isFocusSeen, keepFocus, showFocus } from '#foundation/ui/focus.ts';
import { playSound } from '#foundation/ui/sounds.ts';
import { sayAloud } from '#foundation/ui/spoken.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { makeTickMark } from './task-marks.ts';

const drawMs = 300;
const strikeMs = 360;
const leaveMs = 300;
const collapseMs = 200;
const landMs = 380;
const farthestPx = 1_500;
/** How long it may take until a movement begins. */
const startMs = 50;

const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));
const isMotionReduced = () => matchMedia('(prefers-reduced-motion: reduce)').matches;

let justTickedTask: string | undefined;

/** Remembers a task that was ticked back to open: its next row lets the tick pop. */
export function noteJustTicked(taskId: string): void {
  justTickedTask = taskId;
}

/** Whether a task was just ticked back to open; it is told once. */
export function takeJustTicked(taskId: string): boolean {
  const isJustTicked = justTickedTask === taskId;
  if (isJustTicked) justTickedTask = undefined;
  return isJustTicked;
}

/** A row and those of its list below it that are in sight: what else is there does not move with it. */
function rowsFrom(row: HTMLElement): HTMLElement[] {
  const list = row.closest('.task-rows') ?? row.parentElement;
  const rows = [...(list?.querySelectorAll<HTMLElement>('.task') ?? [])];
  const rest = rows.slice(rows.indexOf(row));
  const end = rest.findIndex((each) => each.getBoundingClientRect().top > innerHeight);
  return end < 0 ? rest : rest.slice(0, end);
}

const glides = 'cubic-bezier(.2, .8, .2, 1)';
/** How long a row rests where it has glided to. Taken away meanwhile, its movement costs one frame; its end would cost three. */
const restMs = 300;

/** Lets an element glide to its place from so far below it. */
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
 * Runs a change that moves rows, and lets them glide from where they were. Only the compositor is at work then: the page
 * itself draws them once.
 */
function glideRows(row: HTMLElement, ms: number, change: () => void): void {
  const topOf = (element: HTMLElement) => element.getBoundingClientRect().top;
  const wasFocusSeen = isFocusSeen();
  const before = new Map(rowsFrom(row).map((each) => [each, topOf(each)]));
  const main = row.closest<HTMLElement>('main');
  const glide = () => {
    const { task = '' } = row.dataset;
    // The task itself has been drawn anew.
    const landed = document.querySelector<HTMLElement>(`main .task[data-task="${CSS.escape(task)}"]`);
    if (landed && !row.isConnected) before.set(landed, before.get(row) ?? topOf(landed));
    // Where all of them stand is asked before the first one moves: each answer after that would cost a layout.
    const ways = [...before].map(([each, top]) => ({ each, way: each.isConnected ? top - topOf(each) : 0 }));
    const moving = ways.filter(({ way }) => Math.abs(way) >= 1 && Math.abs(way) <= farthestPx);
    // The focus moves on in between, while everything stands as it was asked for.
    queueMicrotask(() => {
      const movements = moving.map(({ each, way }) => glideFrom(way, each, ms));
      setTimeout(() => {
        for (const movement of movements) movement.cancel();
        // Only then does the row with the focus stand where it belongs.
        if (wasFocusSeen) showFocus();
      }, ms + startMs);
    });
  };
  const run = () => {
    change();
    queueMicrotask(glide);
  };
  // The row goes: the focus leaves it first, while everything stands. Taken away with the row it would cost a look at all
  // styles in the middle of the drawing.
  if (main && row.contains(document.activeElement)) keepFocus(main, run);
  else run();
}

/**
 * Marks a task done unless it is done already: between a press and its end, another row of the task or another
 * device may be quicker. Tells whether it did.
 */
export function markTaskDone(store: PlanStore, taskId: string): boolean {
  const status = recordById(store.data.tasks, taskId)?.status;
  if (!status || status === 'done') return false;
  store.toggleTaskDone(taskId);
  return true;
}

/**
 * Marks an open task done from its row: the tick is drawn, then the title is struck through, or the row leaves when
 * done tasks are not shown there.
 */
export async function tickTaskAnimated(
  store: PlanStore,
  taskId: string,
  row: HTMLElement,
  doneVisible: boolean,
): Promise<void> {
  if (row.classList.contains('is-ticking')) return;
  playSound('complete', store.data.settings);
  const finish = () => {
    const isMarked = markTaskDone(store, taskId);
    // The row leaves, or the focus goes on to the next.
    if (isMarked) sayAloud(() => `Marked done: ${recordById(store.data.tasks, taskId)?.title ?? ''}`);
  };
  row.querySelector('.tick')?.replaceChildren(makeTickMark());
  row.classList.add('is-ticking');
  row.classList.toggle('is-fading', doneVisible);
  if (isMotionReduced()) {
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
  finish();
}
