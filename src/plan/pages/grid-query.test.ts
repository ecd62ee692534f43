import { expect, test } from 'vitest';
import { makeGoal, makeList, makePillar, makePlan, makeTask } from '#kit/plans.ts';
import { gridColumns, gridConfig, withGridObjects } from './grid-query.ts';

const health = makePillar('Health');
const work = makePillar('Work');

function columnsOf(config: Parameters<typeof gridConfig>[0], records: Parameters<typeof makePlan>[0]) {
  return gridColumns(makePlan(records), gridConfig(config)).map(({ label, sections, count }) => [
    label,
    sections.flatMap(({ items }) => items.map(({ title }) => title)),
    count,
  ]);
}

test('items are in the column of what they belong to, and those that belong to nothing come last', () => {
  const goals = [
    makeGoal('Loose'),
    makeGoal('Run', { pillarId: work.id }),
    makeGoal('Eat', { pillarId: health.id, order: 1 }),
    makeGoal('Rested', { pillarId: health.id, status: 'maintaining' }),
    makeGoal('Orphan', { pillarId: 'p-gone' }),
  ];
  expect(columnsOf({ objects: 'goal', columns: 'pillar' }, { goals, pillars: [health, work] })).toEqual([
    ['Gone', ['Orphan'], 1],
    ['Health', ['Eat'], 1],
    ['Work', ['Run'], 1],
    ['No pillar', ['Loose'], 1],
  ]);

  const tasks = [makeTask('Both', { tags: ['a', 'b'] }), makeTask('None')];
  expect(columnsOf({ columns: 'tag', sort: 'title' }, { tasks })).toEqual([
    ['a', ['Both'], 1],
    ['b', ['Both'], 1],
    ['Untagged', ['None'], 1],
  ]);
});

test('a limit is shared by the sections of a column, and what is beyond it still counts', () => {
  const tasks = ['A1', 'A2', 'B1', 'B2'].map((title, order) =>
    makeTask(title, { order, tags: [title.slice(0, 1)] }),
  );
  const config = { columns: 'none', sections: 'tag', sort: 'manual', limit: 3 };
  expect(columnsOf(config, { tasks })).toEqual([['', ['A1', 'A2', 'B1'], 4]]);
});

test.each([
  ['natural', ['A', 'B', 'C', 'Empty', 'No list']],
  ['most', ['C', 'A', 'B', 'Empty', 'No list']],
  ['fewest', ['Empty', 'A', 'B', 'C', 'No list']],
  ['manual', ['B', 'Empty', 'A', 'C', 'No list']],
])('columns in the order “%s”, what has no value always last', (columnSort, expected) => {
  const lists = ['A', 'B', 'C'].map((name) => makeList(name));
  const tasks = [
    ...lists.map(({ id, name }) => makeTask(name, { listId: id })),
    makeTask('Second', { listId: 'l-c' }),
    makeTask('Homeless', { listId: 'l-gone' }),
  ];
  const seedColumns = [{ key: 'l-empty', label: 'Empty' }];
  const config = { columns: 'list', columnSort, columnOrder: ['l-b', 'l-empty'], seedColumns };
  expect(columnsOf(config, { lists, tasks }).map(([label]) => label)).toEqual(expected);
});

test('a grid that changes to other items keeps only the groupings and the order that suit them', () => {
  const grid = { objects: 'note', columns: 'pillar', sections: 'type', sort: 'added' };
  expect(withGridObjects(grid, 'habit')).toEqual({
    objects: 'habit',
    columns: 'pillar',
    sections: 'none',
    sort: 'added',
  });
  expect(withGridObjects({ ...grid, columns: 'none', sort: 'due' }, 'goal')).toMatchObject({
    columns: 'none',
    sort: 'manual',
  });
  expect(withGridObjects({ columns: 'project' }, 'task').columns).toBe('status');
});
