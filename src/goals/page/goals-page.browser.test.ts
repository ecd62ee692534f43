import '#foundation/theme.css';
import { beforeEach, expect, test, vi } from 'vitest';
import { page as screen } from 'vitest/browser';
import { recordById } from '#foundation/records.ts';
import { drawNow } from '#foundation/ui/redraw.ts';
import { followPageWidth, isNarrowPage } from '#foundation/ui/screen-mode.ts';
import { drag } from '#kit/drag.ts';
import { makeGoal, makeHabit, makeList, makePillar, makeTask } from '#kit/plans.ts';
import { openRoomPage } from '#kit/room-page.ts';
import { button, press, pressKey, toastText, write } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import type { PlanSettings, SomedaySetup } from '#plan/document/settings-types.ts';
import { registerOpeners } from '#shell/openers.ts';
import { registerPages } from '#shell/page-builders.ts';
import { renderGoalsPage } from './goals-page.ts';
import { openAdder, selectedGoalId } from './page-state.ts';

registerPages({ goals: renderGoalsPage });

beforeEach(() => {
  selectedGoalId.value = undefined;
  openAdder.value = undefined;
});

const columns = [
  { id: 'sc-a', name: 'First' },
  { id: 'sc-b', name: 'Second' },
];

function openGoals(settings: Partial<PlanSettings> = {}, pillars = [makePillar('Home')]) {
  const store = makeStore({
    settings,
    pillars,
    lists: [makeList('Boat', { servesGoalId: 'g-sail' })],
    goals: [
      makeGoal('Sail', { order: 0 }),
      makeGoal('Sing', { order: 1 }),
      makeGoal('Dance', { order: 0, status: 'dormant', impact: 'high' }),
      makeGoal('Draw', { order: 1, status: 'dormant', somedayCol: 'sc-b' }),
      makeGoal('Walk', { order: 0, status: 'achieved', achievedAt: '2025-03-01' }),
    ],
    tasks: Array.from({ length: 12 }, (_, index) => makeTask(`Knot ${index}`, { listId: 'l-boat' })),
    habits: [makeHabit('Row', { goalId: 'g-sail' })],
  });
  openRoomPage(store, 'goals');
  const goal = (title: string) => store.data.goals.find((each) => each.title === title);
  const line = (title: string) => button(title).closest('.goal-line') as HTMLElement;
  /** The titles in each list of goals. */
  const shown = () =>
    [...document.querySelectorAll('.goal-list')]
      .filter((list) => !list.querySelector('.goal-list'))
      .map((list) =>
        [...list.querySelectorAll('.goal-line-name')].map(({ textContent }) => textContent).join(),
      );
  return { store, goal, line, shown };
}

test('a goal that is dropped anywhere on the active ones becomes active, as the last of them', () => {
  const { goal, line, shown } = openGoals();
  drag(line('Dance'), document.querySelector('.goals-head') as Element);
  expect([goal('Dance')?.status, toastText(), shown()[0]]).toEqual([
    'active',
    'Now an active goal',
    'Sail,Sing,Dance',
  ]);
});

test('a goal that is dropped into a group gets the values of the group, and one Undo takes all of it back', () => {
  const { goal, line } = openGoals({ goalsSomeday: { group: 'impact' } });
  drag(line('Sail'), line('Dance'), { y: 0.1 });
  expect(goal('Sail')).toMatchObject({ status: 'dormant', impact: 'high', order: 0 });
  expect(toastText()).toBe('Now a someday goal');
  press('Undo');
  expect([goal('Sail')?.status, goal('Sail')?.impact]).toEqual(['active', undefined]);
});

test('a goal that is dropped on the free space or the name of a column lands in that column', () => {
  const { line, shown } = openGoals({ goalsSomeday: { columns } });
  drag(line('Dance'), document.querySelectorAll('.someday-group')[1] as Element, { y: 0.99 });
  expect(shown().slice(-2)).toEqual(['', 'Draw,Dance']);
  drag(line('Draw'), document.querySelector('.someday-group h3') as Element);
  expect(shown().slice(-2)).toEqual(['Draw', 'Dance']);
});

test('a goal dropped on the achieved ones is achieved today, even if they are folded', () => {
  const { goal, line, shown } = openGoals();
  drag(line('Sing'), button('▸Achieved goals'));
  expect(goal('Sing')).toMatchObject({ status: 'achieved', achievedAt: expect.any(String) });
  press('▸Achieved goals');
  expect(shown()[1]).toBe('Sing,Walk');
  expect(drag(line('Walk'), button('▾Achieved goals')), 'they are in the order of their days').toBe(false);
});

test('keys move a goal within its list and into the next one', () => {
  const { line, shown } = openGoals({ goalsSomeday: { columns } });
  expect(shown()).toEqual(['Sail,Sing', '', 'Dance', 'Draw']);
  line('Dance').querySelector<HTMLElement>('.goal-line-name')?.focus();
  pressKey('ArrowRight', { altKey: true });
  expect(shown()).toEqual(['Sail,Sing', '', '', 'Draw,Dance']);
  line('Sing').querySelector<HTMLElement>('.goal-line-name')?.focus();
  pressKey('ArrowUp', { altKey: true });
  expect(shown()[0]).toBe('Sing,Sail');
});

test('several goals can be added one after the other, into the column with the field', () => {
  const { goal, shown } = openGoals({ goalsSomeday: { columns } });
  const second = document.querySelectorAll('.someday-group')[1] ?? document;
  press('+ Add a goal', second);
  for (const title of ['Paint', 'Sculpt']) {
    write('Add a goal', title);
    pressKey('Enter');
  }
  expect(shown().at(-1)).toBe('Draw,Paint,Sculpt');
  expect(goal('Paint')).toMatchObject({ status: 'dormant', pillarId: 'p-home' });
  write('Add a goal', 'Nothing');
  pressKey('Escape');
  expect([goal('Nothing'), document.querySelector('.add-field')]).toEqual([undefined, null]);
  expect(document.activeElement?.textContent).toBe('+ Add a goal');
});

test('without a pillar, the title goes to the Create sheet, which can make one', () => {
  const openNew = vi.fn();
  registerOpeners({ openNew });
  const { store } = openGoals({}, []);
  press('+ Add an active goal');
  write('Add an active goal', 'Fly');
  pressKey('Enter');
  expect([openNew.mock.lastCall?.[1].title, store.data.goals.length]).toEqual(['Fly', 5]);
});

test('a column is renamed, and deleted after its goals were moved to another one', () => {
  const { store, goal } = openGoals({ goalsSomeday: { columns } });
  press('First Column Settings');
  write('Column name', 'Later');
  pressKey('Enter');
  press('Second Column Settings');
  press('Delete column');
  press('Delete column');
  expect(store.data.settings.goalsSomeday?.columns).toEqual([{ id: 'sc-a', name: 'Later' }]);
  expect(goal('Draw')?.somedayCol).toBe('sc-a');
  press('Undo');
  expect(goal('Draw')?.somedayCol).toBe('sc-b');
});

test('the details of a goal show its habits and tasks, and another press closes them', async () => {
  await screen.viewport(1400, 900);
  const { store, line } = openGoals();
  line('Sail').click();
  const side = () => document.querySelector('.goal-side');
  expect(side()?.textContent).toContain('↻ Row');
  expect(side()?.textContent?.match(/Knot/g)).toHaveLength(8);
  press('Mark achieved');
  expect(recordById(store.data.goals, 'g-sail')?.status).toBe('achieved');
  press('Close');
  expect(side()).toBeNull();
  line('Sing').click();
  line('Sing').click();
  expect(side()).toBeNull();
});

test.each<[string, SomedaySetup, (line: HTMLElement) => void]>([
  ['beside the details the rows above it are taller', {}, (line) => line.click()],
  ['its new impact puts it into another group', { group: 'impact' }, (line) => press('High', line)],
])('a pressed row stays under the pointer, although %s', async (_, goalsSomeday, pressIt) => {
  await screen.viewport(880, 700);
  const { line } = openGoals({ goalsSomeday });
  const main = line('Draw').closest('main') as HTMLElement;
  Object.assign(main.style, { display: 'block', height: '400px', overflow: 'auto', paddingBottom: '400px' });
  main.scrollTo(0, 200);
  const place = () => line('Draw').getBoundingClientRect().top;
  const way = () => place() + main.scrollTop;
  const [before, wayBefore] = [place(), way()];
  pressIt(line('Draw'));
  expect(way()).not.toBeCloseTo(wayBefore, -1);
  expect(place()).toBeCloseTo(before, -1);
});

test('on a narrow page, the details stand below the list, and the page scrolls to them, also for a key', async () => {
  followPageWidth(document.body);
  await screen.viewport(390, 400);
  await expect.poll(isNarrowPage).toBe(true);
  openGoals();
  // After a key, the name of the goal keeps the focus and would be kept in sight.
  button('Sail').focus();
  press('Sail');
  await new Promise(requestAnimationFrame);
  expect(document.querySelector('.goal-side')?.getBoundingClientRect().top).toBeLessThan(100);
});

test('on a narrow page, the details stay in sight when there are many goals above them', async () => {
  followPageWidth(document.body);
  await screen.viewport(390, 800);
  await expect.poll(isNarrowPage).toBe(true);
  const { store } = openGoals();
  for (let count = 0; count < 40; count += 1) {
    store.moveGoal(store.addGoal({ title: `A dream that takes a second line, ${count}` }).id, 'dream');
  }
  drawNow();
  press('Sing');
  const bottom = () => document.querySelector('.goal-side')?.getBoundingClientRect().bottom;
  // Rows near the visible area are drawn after a moment.
  await new Promise((done) => setTimeout(done, 300));
  expect(bottom()).toBeLessThanOrEqual(800);
});
