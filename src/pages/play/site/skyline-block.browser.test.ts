/*
 * Drives the skyline block in a real page and checks the state it keeps in `playStates`, besides
 * the canvas and the text. Each test opens a plan with one finished and two planned tasks, then
 * acts on it by store changes, pointer events or buttons. The site moves on with the frames, so
 * tests that depend on movement poll until the state is reached.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { todayKey } from '#foundation/dates.ts';
import { surroundings } from '#foundation/signals.ts';
import { drawNow } from '#foundation/ui/redraw.ts';
import { closeSideWindow } from '#foundation/ui/side-window.ts';
import { makeBlock, makeLayout, makeRow, openPage } from '#kit/pages.ts';
import { makeTask } from '#kit/plans.ts';
import { button, press } from '#kit/screen.ts';
import { pageTools } from '#pages/page-state.ts';
import { registerPlayScenes } from '#pages/play/play-scenes.ts';
import { playStates } from '#pages/play/play-states.ts';
import { registerOpeners } from '#shell/openers.ts';
import { closeTaskWindow, openTaskWindow } from '#tasks/window/task-window.ts';
import type { SkylineState } from './site-state.ts';
import '#foundation/theme.css';
import '#pages/all-blocks.ts';
import '#kit/page-tools.ts';
import { renderSkylineBlock } from './skyline-block.ts';

registerOpeners({ openTaskWindow });
registerPlayScenes({ skyline: renderSkylineBlock });

/**
 * The state key defaults to the id of the block, here `site`. The cast hides that there is no
 * state until the block has been drawn.
 */
const site = () => playStates.get('site') as SkylineState;

function openSite() {
  // The finish time is now, so that the task falls into the current period and becomes a brick.
  const doneAt = new Date().toISOString();
  const tasks = [
    makeTask('dig', { status: 'done', doneAt }),
    makeTask('plant', { scheduledFor: todayKey() }),
    makeTask('water', { scheduledFor: todayKey() }),
  ];
  return openPage(makeLayout([makeRow([[makeBlock('skyline', { id: 'site' })]])]), { tasks });
}

// The states outlive a page, so without this a test would continue on the site of the one before.
beforeEach(() => playStates.clear());
afterEach(closeTaskWindow);

test('The crane fetches a task that is finished while its site is visible', async () => {
  const open = openSite();
  // Both planned tasks are on the belt after the first step. By then the site is ready, and items
  // finished later go to the crane's queue instead of being placed at once.
  await expect.poll(() => site().yardAt.size).toBe(2);
  expect(site().bricks.map(({ id }) => id)).toEqual(['t-dig']);
  open.store.toggleTaskDone('t-plant');
  drawNow();
  await expect.poll(() => site().job?.brick.id).toBe('t-plant');
});

test('Pressing a task in the yard opens it', async () => {
  openSite();
  await expect.poll(() => site().yardAt.size).toBe(2);
  const canvas = document.querySelector('canvas');
  const box = canvas?.getBoundingClientRect();
  const at = site().yardAt.get('t-plant');
  if (!canvas || !box || !at) throw new Error('There is nothing to press.');
  // The dispatched events belong to no active pointer, for which the browser's own method would
  // throw.
  canvas.setPointerCapture = () => {};
  // `yardAt` holds the top left corner of a brick within the canvas, so 4 pixels further in both
  // directions is inside it.
  const place = { bubbles: true, clientX: box.left + at.x + 4, clientY: box.top + at.y + 4 };
  for (const type of ['pointerdown', 'pointerup']) canvas.dispatchEvent(new PointerEvent(type, place));
  expect(document.querySelector('[role=dialog]')?.ariaLabel).toBe('plant');
});

test('The content of the site is available as text, and its tasks can be opened without a pointer', () => {
  openSite();
  const words = document.querySelector<HTMLElement>('[role=group][aria-label="Building Blocks"]');
  const lines = [...(words?.querySelectorAll('.play-words-title, li') ?? [])].map(
    ({ textContent }) => textContent,
  );
  expect(lines).toEqual(['Built this week', 'dig', 'Waiting in the yard', 'plant', 'water']);
  press('water', words ?? undefined);
  expect(document.querySelector('[role=dialog]')?.ariaLabel).toBe('water');
});

test('The preview beside the settings has a site of its own, with its own width', () => {
  const { store } = openSite();
  const [layout] = store.data.dashboards;
  if (layout) pageTools.openBlockSettings(store, layout, 'site', undefined);
  expect([...playStates.keys()]).toEqual(['site', 'site:preview']);
  closeSideWindow();
});

test('The site is cleared only by a second press, and can be organized again afterwards', async () => {
  openSite();
  await expect.poll(() => site()?.ready).toBe(true);
  const isOrganized = () => button('Organize').ariaPressed;
  press('Clear');
  expect([site().hidden.size, isOrganized()]).toEqual([0, 'true']);
  // The question has to survive a redraw between the two presses.
  surroundings.note();
  drawNow();
  press('Are you sure?');
  expect([site().hidden.size, isOrganized()]).toEqual([1, 'false']);
  press('Organize');
  // Organizing changes the layout but doesn't bring back the hidden brick, so one stays hidden.
  expect([site().hidden.size, isOrganized()]).toEqual([1, 'true']);
  press('Mix-Up');
  expect([isOrganized(), button('Clear').textContent]).toEqual(['false', 'Clear']);
});
