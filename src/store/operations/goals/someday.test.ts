import { expect, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { makeGoal } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';

const dream = (title: string, order: number, somedayCol?: string) =>
  makeGoal(title, { status: 'dormant', order, ...(somedayCol && { somedayCol }) });

function storeWithColumns() {
  const columns = ['one', 'two', 'three'].map((id) => ({ id, name: id }));
  return makeStore({
    goals: [
      dream('Sail', 0),
      dream('Fly', 1, 'two'),
      dream('Dive', 2, 'gone'),
      makeGoal('Run', { somedayCol: 'one' }),
    ],
    settings: { goalsSomeday: { columns } },
  });
}

test('the goals of a deleted column go to another one, including those that were in no column', () => {
  const store = storeWithColumns();
  const titles = (column: string) => store.somedayColumnGoals(column).map(({ title }) => title);
  expect([titles('one'), titles('two')]).toEqual([['Sail', 'Dive'], ['Fly']]);
  store.deleteSomedayColumn('one', { move: 'two' });
  expect(titles('two')).toEqual(['Sail', 'Fly', 'Dive']);
  expect(store.data.goals[3]).not.toHaveProperty('somedayCol');
  expect(store.undo()).toBe('Deleted the column');
  expect(titles('one')).toEqual(['Sail', 'Dive']);
});

test('the goals that are deleted with a column can be restored', () => {
  const store = storeWithColumns();
  store.deleteSomedayColumn('one', { remove: true });
  expect(store.data.goals.map(({ title }) => title)).toEqual(['Fly', 'Run']);
  expect(store.undo()).toBe('Deleted the column and its goals');
  expect(store.data.goals).toHaveLength(4);
  store.deleteSomedayColumn('three', { remove: true });
  expect(store.undoLabel).toBe('Deleted the column');
});

test('columns are moved, and moving one to where it already is opens no undo step', () => {
  const store = storeWithColumns();
  const order = () => store.somedaySetup().columns?.map(({ id }) => id);
  store.reorderSomedayColumn('three', 'one');
  expect(order()).toEqual(['three', 'one', 'two']);
  const shown = store.somedayColumnGoals('one').map(({ title }) => title);
  expect(shown, 'goals without a column go along').toEqual(['Sail', 'Dive']);
  store.moveSomedayColumn('three', 1);
  store.reorderSomedayColumn('one', null);
  expect(order()).toEqual(['three', 'two', 'one']);
  const step = store.lastUndo;
  store.reorderSomedayColumn('one', 'gone');
  store.reorderSomedayColumn('two', 'one');
  store.moveSomedayColumn('one', 1);
  store.renameSomedayColumn('one', ' one ');
  expect(store.lastUndo).toBe(step);
  const id = store.addSomedayColumn('n'.repeat(50));
  expect(store.somedaySetup().columns?.at(-1)).toEqual({ id, name: 'n'.repeat(40) });
});

test('a goal moved to another shelf takes its place there', () => {
  setClock('2026-03-04T10:00:00.000Z');
  const store = makeStore({
    goals: [makeGoal('Run', { order: 0 }), makeGoal('Read', { order: 1 }), dream('Sail', 2), dream('Fly', 3)],
  });
  const shelf = (status: string) =>
    store.data.goals
      .filter((goal) => goal.status === status)
      .sort((a, b) => a.order - b.order)
      .map(({ title }) => title);
  store.moveGoal('g-run', 'dream', 'g-fly');
  expect([shelf('dormant'), store.undoLabel]).toEqual([['Sail', 'Run', 'Fly'], 'Made it a someday goal']);
  store.moveGoal('g-run', 'dream');
  expect([shelf('dormant'), store.undoLabel]).toEqual([['Sail', 'Fly', 'Run'], 'Moved the goal']);
  store.moveGoal('g-read', 'achieved');
  expect(store.data.goals[1]).toMatchObject({ status: 'achieved', achievedAt: '2026-03-04' });
  store.undo();
  expect(store.data.goals[1]).toMatchObject({ status: 'active', order: 1 });
  expect(store.data.goals[1]).not.toHaveProperty('achievedAt');
});
