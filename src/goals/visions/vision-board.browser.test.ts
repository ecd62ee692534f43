import '#foundation/theme.css';
import { beforeEach, expect, onTestFinished, test } from 'vitest';
import { page as screen } from 'vitest/browser';
import { todayKey } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import { drawNow } from '#foundation/ui/redraw.ts';
import { drag } from '#kit/drag.ts';
import { makeGoal, makePillar, makeVision } from '#kit/plans.ts';
import { holdPointer } from '#kit/pointer.ts';
import { openRoomPage } from '#kit/room-page.ts';
import { button, press, pressKey, toastText, write } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import type { VisionBoardSettings } from '#plan/document/settings-types.ts';
import { registerPages } from '#shell/page-builders.ts';
import { renderVisionBoard } from './vision-board.ts';
import { closeVisionEditor } from './vision-editor.ts';

registerPages({ vision: renderVisionBoard });

beforeEach(() => screen.viewport(1400, 900));

function openBoard(visionBoard?: VisionBoardSettings) {
  const store = makeStore({
    ...(visionBoard && { settings: { visionBoard } }),
    pillars: [makePillar('Home', { order: 0 }), makePillar('Work', { order: 1 })],
    pillarVisions: [
      makeVision('Table', { order: 0 }),
      makeVision('Garden', { order: 1 }),
      makeVision('Team', { pillarId: 'p-work' }),
    ],
    goals: [makeGoal('Lead', { pillarId: 'p-work' })],
  });
  return { store, page: openRoomPage(store, 'vision'), goal: () => recordById(store.data.goals, 'g-lead') };
}

const card = (id: string) => {
  const found = document.querySelector(`[data-pvision="${id}"], [data-feed-item="${id}"]`);
  if (!found) throw new Error(`There is no card ${id}.`);
  return found;
};
const cell = (row: number, column: number) =>
  document.querySelectorAll('tbody tr')[row]?.querySelectorAll('td > .vb-cards')[column] ?? document.body;
const wordsOf = (selector: string) =>
  [...document.querySelectorAll(selector)].map((element) => element.textContent);
const visionsIn = (column: Element) =>
  [...column.querySelectorAll('.vision-title')].map((title) => title.textContent);

test('visions can be reordered within their pillar, but not moved to another one', () => {
  openBoard();
  expect(drag(card('pv-garden'), card('pv-table'), { y: 0.2 })).toBe(true);
  expect(drag(card('pv-team'), cell(0, 0))).toBe(false);
  expect([visionsIn(cell(0, 0)), visionsIn(cell(0, 1))]).toEqual([['Garden', 'Table'], ['Team']]);
  button('Vision: Garden', cell(0, 0)).focus();
  pressKey('ArrowDown', { altKey: true });
  expect(visionsIn(cell(0, 0))).toEqual(['Table', 'Garden']);
});

test('a goal that is dropped on a cell gets its pillar and stage, and the day if it is achieved by that', () => {
  const { store, goal } = openBoard({ hiddenStages: [] });
  expect(drag(card('g-lead'), cell(1, 1)), 'this is its cell').toBe(false);
  expect(drag(card('g-lead'), cell(2, 0))).toBe(true);
  expect(goal()).toMatchObject({ pillarId: 'p-home', status: 'dormant' });
  expect(goal()?.achievedAt).toBeUndefined();
  drag(card('g-lead'), cell(3, 1));
  expect(goal()).toMatchObject({ pillarId: 'p-work', status: 'achieved', achievedAt: expect.any(String) });
  expect(toastText()).toContain('You reached “Lead”');
  store.undo();
  expect(goal()).toMatchObject({ pillarId: 'p-home', status: 'dormant' });
});

test('a goal is added in a cell with its stage, and an empty title adds none', () => {
  const { store } = openBoard({ hiddenStages: [] });
  const label = 'A new active goal under Home';
  press(label);
  write('An active goal…', 'Paint the hall');
  pressKey('Enter');
  expect(store.data.goals.at(-1)).toMatchObject({
    title: 'Paint the hall',
    pillarId: 'p-home',
    status: 'active',
  });
  press(label);
  write('An active goal…', '');
  pressKey('Enter');
  expect([store.data.goals.length, button(label).textContent]).toEqual([2, '+']);
  expect(document.activeElement).toBe(button(label));
  press('A new achieved goal under Home');
  write('An achieved goal…', 'Move in');
  pressKey('Enter');
  expect(store.data.goals.at(-1)).toMatchObject({ status: 'achieved', achievedAt: todayKey() });
});

test('columns are moved by dragging their heads or by keys, and a press opens the pillar', () => {
  const { page } = openBoard();
  const heads = () => wordsOf('.vb-name');
  const home = button('HHome');
  const held = holdPointer(home, 'mouse', [
    [20, 10],
    [30, 10],
  ]);
  held.move([1200, 10]);
  held.lift();
  expect([heads(), page.at]).toEqual([['Work', 'Home'], 'vision?']);
  button('HHome').focus();
  pressKey('ArrowLeft', { altKey: true });
  expect(heads()).toEqual(['Home', 'Work']);
  press('WWork');
  expect(page.at).toBe('pillar?p-work');
});

test('cards are moved between custom columns by dragging or by keys, and stay on the board if their column is removed', () => {
  const { store } = openBoard({ view: 'custom' });
  press('+ Add column');
  press('Add column');
  write('New column name', 'This year');
  pressKey('Enter');
  const columns = () => [...document.querySelectorAll('.vb-own')].map((column) => visionsIn(column));
  expect(columns()).toEqual([[], ['Table', 'Team', 'Garden']]);
  const heights = [...document.querySelectorAll('.vb-own')].map(({ clientHeight }) => clientHeight);
  expect(heights[0], 'a card can be dropped straight beside its place').toBe(heights[1]);

  drag(card('pv-garden'), document.querySelector('.vb-own') ?? document.body);
  button('Vision: Team', card('pv-team')).focus();
  pressKey('ArrowLeft', { altKey: true });
  expect(columns()).toEqual([['Garden', 'Team'], ['Table']]);
  expect(document.querySelector('.vb-own')?.textContent).toContain('Lead');

  press('A new vision in This year');
  write('Title', 'Sail');
  closeVisionEditor();
  drawNow();
  expect(columns()[0]).toContain('Sail');

  press('Vision board Settings');
  press('Custom columns');
  press('Remove');
  press('Move 3 to Unsorted');
  press('Close');
  expect(columns().map((column) => column.length)).toEqual([4]);
  expect(store.data.settings.visionBoard?.customPlacements).toEqual({});
  store.undo();
  expect(store.data.settings.visionBoard?.customColumns).toMatchObject([{ name: 'This year' }]);
});

test('in a custom column, a goal can only be moved among those of its stage', () => {
  const { store, page } = openBoard({ view: 'custom', hiddenStages: [] });
  for (const title of ['Run', 'Sail'])
    store.addGoal({ title, status: title === 'Run' ? 'active' : 'dormant' });
  page.drawAnew();
  const goals = () => wordsOf('.vb-own .vcard');
  const [lead, run, sail] = document.querySelectorAll('.vcard');
  if (!lead || !run || !sail) throw new Error('A goal is missing.');
  const before = goals();
  expect([drag(sail, lead, { x: 0.1, y: 0.1 }), goals()]).toEqual([false, before]);
  expect([drag(run, lead, { x: 0.1, y: 0.1 }), goals()]).toEqual([true, [before[1], before[0], before[2]]]);
});

test.each(['pillar', 'custom'] as const)('on a phone, all columns (%s) fit into the window', async (view) => {
  await screen.viewport(390, 800);
  const { classList } = document.documentElement;
  classList.add('is-phone');
  onTestFinished(() => classList.remove('is-phone'));
  const { store, page } = openBoard({ view });
  const photo = {
    url: `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg"/>')}`,
  };
  store.updatePillarVision('pv-table', { photo, title: 'Everyone at one table. '.repeat(12) });
  page.drawAnew();
  expect(document.documentElement.scrollWidth).toBe(390);
});

test('the settings choose rows and pillars, and a board without columns links to the pillars', () => {
  openBoard();
  press('Vision board Settings');
  press('Someday goals');
  press('Work');
  press('No pillar');
  expect([wordsOf('.vb-head'), wordsOf('tbody th')]).toEqual([
    ['HHome', '·No pillar'],
    ['Vision', 'Active goal', 'Someday goal'],
  ]);
  press('Home');
  press('No pillar');
  press('Close');
  expect(document.querySelector('.vb-none h2')?.textContent).toBe('No columns shown');
});
