/*
 * Checks which tasks a tasks block shows for its scope, how the lens of the page narrows them, and
 * when the tasks of an archived goal appear.
 */
import { expect, test } from 'vitest';
import { makeGoal, makeList, makePillar, makePlan, makeTask } from '#kit/plans.ts';
import type { TaskLens } from '#plan/document/rule-types.ts';
import { taskBlockItems } from './task-block.ts';

const health = makePillar('Health');
const plan = makePlan({
  pillars: [health],
  lists: [makeList('Inbox', { isInbox: true }), makeList('Home')],
  filters: [{ id: 'f', name: 'Milk at home', query: 'p:home milk', order: 0, createdAt: '2024-01-01' }],
  tasks: [
    makeTask('Buy milk', { listId: 'l-home' }),
    makeTask('Milk the cow', { scheduledFor: '2024-01-02' }),
    makeTask('Run', { pillarId: health.id, listId: 'l-home' }),
    makeTask('Hear from Dana', { kind: 'waiting' }),
    makeTask('Ran', { status: 'done', listId: 'l-home' }),
  ],
});

// The done task Ran is in Home as well, yet the lens leaves it out. The saved filter needs both
// its list and its word: Milk the cow has the word but is not in Home.
test.each([
  ['what waits', { scope: 'waiting' }, ['Hear from Dana']],
  ['one pillar', { scope: 'pillar', pillarId: health.id }, ['Run']],
  ['no pillar chosen yet', { scope: 'pillar' }, []],
  ['a saved filter with words', { scope: 'filter', filterId: 'f' }, ['Buy milk']],
  ['a filter that is gone', { scope: 'filter', filterId: 'x' }, []],
  ['a lens', { scope: 'lens', lens: { lists: ['l-home'] }, sort: 'title', desc: true }, ['Run', 'Buy milk']],
  ['what there no longer is', { scope: 'elsewhere' }, []],
])('a tasks block shows %s', (_what, config, titles) => {
  expect(taskBlockItems(plan, config, undefined).map(({ title }) => title)).toEqual(titles);
});

// Hear from Dana has no date either, so the scope alone would show it; only the page lens removes
// it.
test('the page narrows what a tasks block shows', () => {
  const tasks = taskBlockItems(plan, { scope: 'unscheduled' }, { lists: ['l-home'] });
  expect(tasks.map(({ title }) => title)).toEqual(['Buy milk', 'Run']);
});

test('only a block on the page of an archived goal shows its tasks', () => {
  const archived = makePlan({
    goals: [makeGoal('Sail', { archivedAt: '2024-01-01T00:00:00Z' })],
    tasks: [makeTask('Wax the hull', { goalId: 'g-sail' })],
  });
  // The same open task is counted under two lenses. Naming its goal lets it through, while an
  // empty lens names nothing and hides it.
  const shown = (lens: TaskLens) => taskBlockItems(archived, { scope: 'lens', lens }, undefined).length;
  expect([shown({ goals: ['g-sail'] }), shown({})]).toEqual([1, 0]);
});
