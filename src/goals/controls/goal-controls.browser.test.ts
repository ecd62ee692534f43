import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { todayKey } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import { effect } from '#foundation/ui/parts.ts';
import { renderGoalPlan } from '#goals/popover/goal-plan.ts';
import { reasonField } from '#goals/popover/goal-rows.ts';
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

test.each<[string, GoalMeasure, () => void]>([
  [
    'a number',
    quantity(),
    () => {
      write('Where you are now', '180');
      press('Update');
    },
  ],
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

test('the card of a yes or no that was achieved by hand asks for nothing more', () => {
  const { text } = show(renderGoalCard, { status: 'achieved', measure: { kind: 'binary', done: false } });
  expect(text()).toBe('Goalachieved');
});

test('the current value is logged in the panel once by Enter, and not at all by Escape', async () => {
  const { goal, text } = show(panel, { measure: quantity() });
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
  expect(text()).toContain('Moved -4.5 across 2 recordings.');
  expect(document.activeElement?.className).toContain('gm-now');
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
  const type = (name: string, typed: string) =>
    write(name, typed).dispatchEvent(new Event('change', { bubbles: true }));
  type('Target', '');
  type('Measured in', ' books ');
  write('Just did', '3');
  press('Add');
  type('Just did', '2');
  expect(goal().measure).toMatchObject({ target: 180, unit: 'books', current: 8 });
  store.undo();
  store.undo();
  expect(goal().measure).toMatchObject({ unit: 'lb', current: 5 });
});

test('automatic milestones become the goal’s own with the first change, and can be restored', () => {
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
  press('Use automatic');
  expect([goal().milestones, text()]).toEqual([undefined, expect.not.stringContaining('None')]);
  press('Undo');
  expect(goal().milestones).toHaveLength(5);
});

test('a milestone keeps its place when its value changes', () => {
  const { goal } = show(milestones, { measure: quantity() });
  press('+ Milestone');
  write('Reached at', '195').dispatchEvent(new Event('change'));
  expect(goal().milestones?.map(({ value }) => value)).toEqual([204, 198, 192, 186, 195]);
});

test('a plan that another device changes stays so if its open field is left as it was', () => {
  const { store, goal } = show(renderGoalPlan, { plan: 'Two lessons' });
  press('Two lessons');
  store.updateGoal('g-goal', { plan: 'Ten lessons' });
  field('The plan').blur();
  expect(goal().plan).toBe('Ten lessons');
});

test('a press on something below the plan that was just written does its own thing, too', async () => {
  const { goal } = show(renderGoalPlan, {});
  const below = document.body.appendChild(document.createElement('button'));
  const onPress = vi.fn();
  below.addEventListener('click', onPress);
  press('+ How will you do this?');
  await userEvent.keyboard('Two lessons');
  await userEvent.click(below);
  expect(onPress).toHaveBeenCalledOnce();
  expect(goal().plan).toBe('Two lessons');
  await expect.poll(() => buttonsNamed('Two lessons')).toHaveLength(1);
});

const reason: Draw = (store, { id }) => reasonField(store, id, '');
test.each<['plan' | 'why', string, Draw]>([
  ['plan', 'The plan', renderGoalPlan],
  ['why', 'Why', reason],
])('what another device adds to the %s of a goal stays while one writes there', (text, name, draw) => {
  const { store, goal } = show(draw, { [text]: 'Two lessons' });
  buttonsNamed('Two lessons')[0]?.click();
  const save = () => window.dispatchEvent(new Event('pagehide'));
  write(name, 'Two lessons a');
  save();
  store.updateGoal('g-goal', { [text]: 'Two lessons a\nRest on Sundays' });
  write(name, 'Two lessons a week');
  save();
  write(name, 'Two lessons a week, at sea').blur();
  expect(goal()[text]).toBe('Two lessons a week, at sea\nRest on Sundays');
});

test('the panel of a list says the question and how much of it is met', () => {
  const { text } = show(panel, { measure: criteria(true, null) });
  expect(text()).toBe('At home?1 of 1 met');
});

test('numbers that are typed one after the other, with the Tab key between them, replace the old ones', async () => {
  const { goal } = show((store, goal) => renderMeasureEditor(store, goal), { measure: quantity() });
  field('Started at').focus();
  await userEvent.keyboard('{Control>}a{/Control}20{Tab}35{Tab}100{Tab}');
  expect(goal().measure).toMatchObject({ start: 20, current: 35, target: 100 });
});
