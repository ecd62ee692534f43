import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { addDays, todayKey } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import { effect } from '#foundation/ui/parts.ts';
import { makeGoal } from '#kit/plans.ts';
import { buttonsNamed, field, press, pressKey, toastText, write } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import type { Goal, GoalMeasure } from '#plan/document/goal-types.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { renderGoalCard } from './goal-card.ts';
import { renderGoalMeasure } from './goal-measure.ts';
import { renderMeasureEditor } from './measure-editor.ts';
import { renderMilestoneEditor } from './milestone-editor.ts';

afterEach(() => document.body.replaceChildren());

const quantity = (fields: object = {}): GoalMeasure => ({
  kind: 'quantity',
  unit: 'lb',
  start: 210,
  current: 200,
  target: 180,
  milestoneStep: null,
  ...fields,
});

type Draw = (store: PlanStore, goal: Goal) => HTMLElement;

/** Shows one control of a goal. */
function show(draw: Draw, fields: Partial<Goal>) {
  const store = makeStore({ goals: [makeGoal('Goal', fields)] });
  const goal = () => recordById(store.data.goals, 'g-goal') as Goal;
  const place = document.createElement('main');
  document.body.append(place);
  effect(place, () => place.replaceChildren(draw(store, goal())));
  return { store, goal, text: () => place.textContent };
}

const panel: Draw = (store, goal) => renderGoalMeasure(goal, { store });
const milestones: Draw = (store, goal) => renderMilestoneEditor(store, goal.id);

const criteria = (met: boolean, feltMet: boolean | null): GoalMeasure => ({
  kind: 'criteria',
  question: 'At home?',
  criteria: [{ id: 'c', text: 'Friends nearby', met }],
  feltMet,
  lastAskedAt: null,
});

/** Types into a field and leaves it. */
const type = (name: string, typed: string) =>
  write(name, typed).dispatchEvent(new Event('change', { bubbles: true }));

test.each<[string, GoalMeasure, () => void]>([
  ['a number', quantity(), () => type('Where you are now', '180')],
  [
    'a rating',
    { kind: 'state', question: 'Content?', start: 2, current: 2, target: 4 },
    () => press('Satisfied — your target'),
  ],
  ['a list', criteria(true, null), () => press('Yes')],
  ['a yes or no', { kind: 'binary', done: false }, () => press('✓ Mark done')],
])(
  'a goal measured by %s is achieved on its card, with a toast whose Undo restores it',
  (_name, measure, reach) => {
    const { goal } = show(renderGoalCard, { measure: structuredClone(measure) });
    reach();
    expect(goal()).toMatchObject({ status: 'achieved', achievedAt: todayKey() });
    expect(toastText()).toContain('You reached “Goal”');
    press('Undo');
    expect([goal().status, goal().achievedAt, goal().measure]).toEqual(['active', undefined, measure]);
  },
);

test('the current value is logged in the panel once by Enter, and not at all by Escape', async () => {
  const { goal, text } = show(panel, { measure: quantity(), targetDate: addDays(todayKey(), 10) });
  const open = () => document.querySelector<HTMLElement>('.gm-now')?.click();
  open();
  await expect.poll(() => document.activeElement).toBe(field('Where you are now'));
  write('Where you are now', '190');
  pressKey('Escape');
  expect(goal().measureLog).toBeUndefined();
  open();
  write('Where you are now', '195.5');
  await userEvent.keyboard('{Enter}');
  expect(goal().measureLog?.map(({ value }) => value)).toEqual([200, 195.5]);
  expect(text()).toContain('Moved −4.5 across 2 recordings.');
  expect(text()).toContain('10 days left');
});

test('if all criteria are met but it does not feel so, the card points that out', () => {
  const { text } = show(renderGoalCard, { measure: criteria(true, false) });
  expect(text()).toContain('All of it is true. Does it feel true?');
  expect(text()).toContain('worth a conversation');
});

test('the parts of a measure can be edited, and input that is no number is ignored', () => {
  const { goal, store } = show(renderMeasureEditor, {
    measure: quantity({ mode: 'total', start: 0, current: 5 }),
  });
  type('Target', '');
  type('Measured in', ' books ');
  write('Just did', '3');
  press('Add');
  type('Just did', '2');
  expect(goal().measure).toMatchObject({ target: 180, unit: 'books', current: 10 });
  store.undo();
  store.undo();
  store.undo();
  expect(goal().measure).toMatchObject({ unit: 'lb', current: 5 });
});

test('automatic milestones become the goal’s own with the first change, and can be restored and taken back', () => {
  const { goal, text } = show(milestones, { measure: quantity() });
  expect(buttonsNamed('Use automatic')).toEqual([]);
  const name = document.querySelector<HTMLInputElement>('.ms-name');
  if (name) name.value = 'Old trousers fit';
  name?.dispatchEvent(new Event('change', { bubbles: true }));
  expect(goal().milestones?.map(({ id, title }) => `${id} ${title}`)).toEqual([
    'auto-1 Old trousers fit',
    'auto-2 198 lb',
    'auto-3 192 lb',
    'auto-4 186 lb',
  ]);
  press('+ Milestone');
  expect(document.activeElement).toBe([...document.querySelectorAll('.ms-name')].at(-1));
  press('New milestone: Mark reached');
  expect(goal().milestones?.at(-1)).toMatchObject({ title: 'New milestone', done: true });
  const own = goal().milestones;
  press('Use automatic');
  expect([goal().milestones, text()]).toEqual([undefined, expect.not.stringContaining('None')]);
  press('Undo');
  expect(goal().milestones).toEqual(own);
});

test.each<[string, Draw, Partial<Goal>]>([
  ['+ Milestone', milestones, {}],
  [
    '+ Criterion',
    renderMeasureEditor,
    { measure: { ...criteria(false, null), criteria: [] } as GoalMeasure },
  ],
])(
  'after %s, Enter ends a name and begins the next one, which goes if it is left as it is',
  async (add, draw, fields) => {
    const { store } = show(draw, fields);
    const names = () =>
      [...document.querySelectorAll<HTMLInputElement>('input[type=text]')].map(({ value }) => value);
    press(add);
    await userEvent.keyboard('6 by March{Enter}12 by June{Enter}');
    expect(names()).toEqual(['6 by March', '12 by June', expect.stringMatching(/^New/)]);
    press(add);
    expect(names()).toHaveLength(3);
    await userEvent.keyboard('{Enter}');
    await vi.waitFor(() => expect(names()).toEqual(['6 by March', '12 by June']));
    press(add);
    await userEvent.keyboard('{Backspace}{Tab}');
    expect(names()).toHaveLength(3);
    await userEvent.click(document.body);
    await vi.waitFor(() => expect(names()).toHaveLength(2));
    // Nothing of those that went has to be undone.
    store.undo();
    await expect.poll(names).toEqual(['6 by March', expect.stringMatching(/^New/)]);
  },
);

test('a new milestone is sorted in by its value', () => {
  const { goal } = show(milestones, { measure: quantity() });
  press('+ Milestone');
  write('Reached at', '195').dispatchEvent(new Event('change'));
  expect(goal().milestones?.map(({ value }) => value)).toEqual([204, 198, 195, 192, 186]);
});

test('criteria are ticked in the panel, and the goal is achieved once they are all met and it feels so', () => {
  const { goal, text } = show(panel, { measure: criteria(false, null) });
  expect(text()).not.toContain('Does it feel true');
  press('Friends nearby');
  expect(text()).toContain('1 of 1 met');
  press('Yes');
  expect(goal().status).toBe('achieved');
});
