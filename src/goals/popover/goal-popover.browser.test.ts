import '#foundation/theme.css';
import { afterEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { recordById } from '#foundation/records.ts';
import { showLayers } from '#kit/layers.ts';
import { makeGoal, makeList, makePillar } from '#kit/plans.ts';
import { button, choose, field, press, pressKey, toastText, write } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import type { Goal, GoalMeasure } from '#plan/document/goal-types.ts';
import { closeGoalPopover, openGoalPopover } from './goal-popover.ts';

afterEach(closeGoalPopover);

function openGoal(fields: Partial<Goal> = {}) {
  const store = makeStore({
    pillars: [makePillar('Home'), makePillar('Work')],
    lists: [makeList('Boat'), makeList('Knots', { servesGoalId: 'g-sail' })],
    goals: [makeGoal('Sail', fields), makeGoal('Sing')],
  });
  showLayers(store);
  const card = document.createElement('button');
  document.body.append(card);
  const open = (id = 'g-sail') => openGoalPopover(store, id, card);
  open();
  return { store, open, goal: () => recordById(store.data.goals, 'g-sail') };
}

const openedGoals = () => [...document.querySelectorAll('.goal-pop')].map(({ ariaLabel }) => ariaLabel);

function type(name: string, text: string): void {
  write(name, text).dispatchEvent(new Event('change', { bubbles: true }));
}

test('opening the same goal again closes it, and opening another one replaces it', () => {
  const { open } = openGoal();
  open('g-sing');
  expect(openedGoals()).toEqual(['Sing']);
  open('g-sing');
  expect(openedGoals()).toEqual([]);
});

test('typed text is saved, however the goal is closed', async () => {
  const { open, goal } = openGoal();

  write('Why', 'For the wind');
  await userEvent.click(document.body, { position: { x: 4, y: 4 } });
  expect([openedGoals(), goal()?.why]).toEqual([[], 'For the wind']);
  open();
  write('Why', 'For the sea');
  press('Save');
  expect(goal()?.why).toBe('For the sea');
});

test('a goal that was deleted elsewhere while somebody was writing in it is back, with all that they wrote', async () => {
  const { store, goal } = openGoal();
  const why = write('Why', 'For the');
  await expect.poll(() => goal()?.why).toBe('For the');
  store.deleteGoal('g-sail');
  await new Promise((done) => setTimeout(done));
  why.value = 'For the wind';
  why.dispatchEvent(new Event('input', { bubbles: true }));
  why.blur();
  await expect.poll(() => goal()?.why).toBe('For the wind');
});

test('Escape leaves a field that contains text, and closes the goal only after that', () => {
  openGoal();
  write('Finish line', 'Round the island');
  pressKey('Escape');
  expect(openedGoals()).toEqual(['Sail']);
  pressKey('Escape');
  expect(openedGoals()).toEqual([]);
});

test('Escape restores the old title', () => {
  const { goal } = openGoal();
  press('Sail');
  write('Name', 'Sink');
  pressKey('Escape');
  expect([openedGoals(), goal()?.title]).toEqual([['Sail'], 'Sail']);
});

test('a new target date can be typed at once', () => {
  openGoal();
  press('+ Add a target date');
  expect(document.activeElement).toBe(field('Target date'));
});

test('the stage, the horizon and the kind of measure are each changed as one undo step', () => {
  const { store, goal } = openGoal({ achievedAt: '2025-03-01' });
  choose('Stage', 'Achieved goal');
  expect(goal()).toMatchObject({ status: 'achieved', achievedAt: '2025-03-01' });
  store.undo();
  expect(goal()?.status).toBe('active');

  type('Horizon', '3');
  press('Months');
  expect(goal()?.horizon).toEqual({ n: 3, unit: 'months' });
  type('Horizon', '0');
  expect(goal()?.horizon).toBeNull();

  const { measure } = goal() ?? {};
  choose('Type', 'A rating, 1 to 5');
  press('Undo');
  expect(goal()?.measure).toEqual(measure);
  choose('Type', 'A rating, 1 to 5');
  type('Now (1–5)', '7');
  expect(goal()?.measure).toMatchObject({ kind: 'state', question: 'Sail', current: 5 });
});

test('lists and a pillar are linked in a picker above the goal', async () => {
  const { store, goal } = openGoal();
  press('Link to this goal');
  await userEvent.fill(field('Search'), 'boat');
  await userEvent.click(button('BoatList'));
  await userEvent.fill(field('Search'), '');
  await userEvent.click(button('WorkPillar'));
  pressKey('Escape');
  expect(openedGoals()).toEqual(['Sail']);
  expect(recordById(store.data.lists, 'l-boat')?.servesGoalId).toBe('g-sail');
  expect(goal()?.pillarId).toBe('p-work');
  press('Unlink Knots');
  expect(recordById(store.data.lists, 'l-knots')?.servesGoalId).toBeUndefined();
});

test.each([
  ['+ Milestone', 'A number to move'],
  ['+ Criterion', 'A list that must be true'],
])('after %s, the new name can be typed at once, even if another field had the focus', async (add, kind) => {
  const { goal } = openGoal();
  choose('Type', kind);
  await userEvent.fill(field('Finish line'), 'Over the line');
  await userEvent.click(button(add));
  // Saving a field when it is left causes a redraw, which follows the end of the press.
  await new Promise((resolve) => setTimeout(resolve, 50));
  await userEvent.keyboard('Run 10 km{Enter}');
  expect(JSON.stringify(goal())).toContain('"Run 10 km"');
});

const books = { kind: 'quantity', start: 0, current: 0, target: 24, unit: 'books' } as GoalMeasure;

test('after a photo was added, the button for changing it is in sight and has the focus', async () => {
  openGoal({ measure: books });
  await userEvent.click(button('Add a photo'));
  await userEvent.keyboard('https://pictures.test/boat.png{Enter}');
  await expect.poll(() => document.activeElement?.textContent).toBe('Change photo');
  const { bottom = Number.NaN } = document.activeElement?.getBoundingClientRect() ?? {};
  expect(bottom).toBeLessThanOrEqual(button('Save').getBoundingClientRect().top);
});

const truths = ['A boat', 'A crew'].map((text) => ({ id: text, text, met: false }));

test.each<[string, Partial<Goal>]>([
  ['Delete milestone Sail at night', {}],
  ['Use automatic', { measure: books }],
  ['Remove “A boat”', { measure: { kind: 'criteria', criteria: truths } as GoalMeasure }],
  ['Remove', { photo: { url: 'data:,boat' } }],
])('what “%s” takes from a goal can be brought back', (name, fields) => {
  const milestones = [{ id: 'ms-1', title: 'Sail at night', date: null, value: null, done: false }];
  const { goal } = openGoal({ milestones, ...fields });
  const contents = () => [goal()?.measure, goal()?.milestones, goal()?.photo];
  const before = contents();
  press(name);
  expect(contents()).not.toEqual(before);
  press('Undo');
  expect(contents()).toEqual(before);
});

test('a deleted goal can be restored from the toast', () => {
  const { store, goal } = openGoal();
  press('Delete');
  expect([goal(), openedGoals(), toastText()]).toEqual([undefined, [], 'Deleted']);
  store.batch('Changed', () => store.updateGoal('g-sing', { why: 'Why not' }));
  press('Undo');
  expect(goal()?.title).toBe('Sail');
  expect(recordById(store.data.goals, 'g-sing')?.why).toBe('Why not');
});
