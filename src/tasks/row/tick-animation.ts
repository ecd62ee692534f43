import { recordById } from '#foundation/records.ts';
import { isFocusSeen, showFocus } from '#foundation/ui/focus.ts';
import { playSound } from '#foundation/ui/sounds.ts';
import type { PlanStore } from '#store/plan-store.ts';

const drawMs = 300;
const strikeMs = 360;
const leaveMs = 300;
const collapseMs = 200;
const landMs = 420;
const mostRows = 300;
const farthestPx = 1_500;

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

function taskRows(): HTMLElement[] {
  return [...document.querySelectorAll<HTMLElement>('.task[data-task]')].slice(0, mostRows);
}

/** Runs a change that redraws the page, and lets the rows that moved by it glide from where they were. */
export function animateRowLanding(taskId: string, change: () => void): void {
  const wasFocusSeen = isFocusSeen();
  // A task can stand in several places at once.
  const before = new Map<string | undefined, number[]>();
  for (const row of taskRows()) {
    const { task } = row.dataset;
    before.set(task, [...(before.get(task) ?? []), row.getBoundingClientRect().top]);
  }
  change();
  if (isMotionReduced()) return;

  const moved = taskRows().flatMap((row) => {
    const { top } = row.getBoundingClientRect();
    const way = before
      .get(row.dataset.task)
      ?.map((old) => old - top)
      .reduce((one, other) => (Math.abs(other) < Math.abs(one) ? other : one));
    return way && Math.abs(way) >= 1 && Math.abs(way) <= farthestPx ? { row, way } : [];
  });
  for (const { row, way } of moved) {
    row.style.transition = 'none';
    row.style.transform = `translateY(${way}px)`;
    row.classList.toggle('is-landing', row.dataset.task === taskId);
  }
  // The rows stand where they were before they are let go.
  document.body.getBoundingClientRect();
  for (const { row } of moved) {
    row.style.transition = 'transform .38s cubic-bezier(.2,.8,.2,1)';
    row.style.transform = '';
  }
  setTimeout(() => {
    for (const { row } of moved) {
      row.style.transition = '';
      row.classList.remove('is-landing');
    }
    // Only now does the row with the focus stand where it belongs.
    if (wasFocusSeen) showFocus();
  }, landMs);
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
 * done tasks are not shown there. `after` redraws.
 */
export async function tickTaskAnimated(
  store: PlanStore,
  taskId: string,
  row: HTMLElement,
  doneVisible: boolean,
  after: () => void,
): Promise<void> {
  if (row.classList.contains('is-ticking')) return;
  playSound('complete', store.data.settings);
  const finish = () => {
    markTaskDone(store, taskId);
    after();
  };
  row.classList.add('is-ticking');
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
    row.classList.add('is-striking');
    await wait(strikeMs);
    animateRowLanding(taskId, finish);
    return;
  }
  row.style.height = `${row.offsetHeight}px`;
  row.classList.add('is-leaving');
  await wait(leaveMs);
  row.classList.add('is-collapsing');
  await wait(collapseMs);
  finish();
}
