import { describe, expect, test } from 'vitest';
import {
  makeGoal,
  makeHabit,
  makeList,
  makeNote,
  makePillar,
  makePlan,
  makeProject,
  makeTask,
} from '#kit/plans.ts';
import { withSpace } from '#plan/lists/current-space.ts';
import type { SearchResultKind } from './search.ts';
import { findAnything, searchResultRoute } from './search.ts';

const notebook = { sections: [{ id: 's-soups', name: 'Soups' }], order: 0, createdAt: '' };
const plan = makePlan({
  spaces: [{ id: 'sp-work', name: 'Work', hue: 0, order: 0, createdAt: '' }],
  pillars: [makePillar('Garden'), makePillar('Inner garden', { system: 'inner' })],
  goals: [makeGoal('Garden in bloom', { status: 'dormant', why: 'To sit among tulips' })],
  projects: [makeProject('Garden shed')],
  habits: [makeHabit('Garden walk', { spaceId: 'sp-work' })],
  lists: [
    makeList('Inbox', { isInbox: true }),
    makeList('Garden jobs', { spaceId: 'sp-work' }),
    makeList('Garden in bloom', { isDefault: true, goalId: 'g-garden-in-bloom' }),
    makeList('Secret', { secluded: true }),
  ],
  notepads: [
    { ...notebook, id: 'nb-recipes', name: 'Recipes' },
    { ...notebook, id: 'nb-diary', name: 'Diary', secluded: true },
  ],
  notes: [
    makeNote('', { body: '\n Garden soup \nLeeks', notebookId: 'nb-recipes', sectionId: 's-soups' }),
    makeNote('Garden thoughts', { notebookId: 'nb-diary' }),
    makeNote('Letter', { body: `${'word '.repeat(700)}peony` }),
  ],
  tasks: [
    makeTask('Garden', { status: 'done' }),
    makeTask('Rake the garden', { listId: 'l-garden-jobs', createdAt: '2026-02-01T00:00:00.000Z' }),
    makeTask('Garden party', { listId: 'l-secret' }),
    makeTask('Pack', {
      status: 'done',
      steps: [{ id: 'st-1', text: 'Look for the lantern', done: true, order: 0 }],
    }),
    makeTask('Buy leeks', { tags: ['garden/beds'], createdAt: '2026-01-01T00:00:00.000Z' }),
  ],
});

const found = (query: string, options?: Parameters<typeof findAnything>[3]) =>
  findAnything(plan, query, 20, options).results.map(
    ({ kind, title, detail }) => `${kind} ${title} (${detail})`,
  );

test('everything that matches a query is found, best first', () => {
  expect(found('garden')).toEqual([
    'pillar Garden (pillar · untracked)',
    'list Garden jobs (list)',
    'project Garden shed (project)',
    'page Garden soup (Recipes › Soups)',
    'habit Garden walk (habit)',
    'task Buy leeks (Inbox)',
    'tag #garden/beds (tag)',
    'task Rake the garden (Garden jobs)',
    'task Garden (done)',
    'goal Garden in bloom (goal · someday)',
  ]);
  expect(findAnything(plan, 'garden', 2).results.map(({ score }) => score)).toEqual([1000, 789]);
});

test('texts are searched too, to their very end', () => {
  expect(found('tulips')).toEqual(['goal Garden in bloom (goal · someday)']);
  expect(found('peony')).toEqual(['note Letter (note)']);
  expect(found('lantern')).toEqual(['task Pack (done)']);
});

test('words are found however their spaces, accents, quotes and hidden hyphens are stored', () => {
  const table = makeNote('Estates', {
    body: 'Clergy\t0.5\u00a0%\nU\u0308bersicht\nIt isn’t “tax\u00adation”',
  });
  const titles = (query: string) =>
    findAnything(makePlan({ notes: [table] }), query, 20).results.map(({ title }) => title);
  for (const query of ['clergy 0.5 %', '% übersicht', 'u\u0308bersicht', 'isn\'t "taxation"', 'isn’t “t'])
    expect(titles(query)).toEqual(['Estates']);
});

test('what has all words of a query in another order comes after what has them as they were typed', () => {
  const titles = ['Ask for the organic soil organic growers use', 'Buy organic soil', 'Soil'];
  const tasks = titles.map((title) => makeTask(title));
  expect(findAnything(makePlan({ tasks }), 'soil organic', 1)).toMatchObject({
    results: [{ title: titles[0] }],
    count: 2,
  });
  expect(findAnything(makePlan({ tasks }), 'organic soil buy').results).toMatchObject([{ title: titles[1] }]);
});

test('a notebook is found by its name, unless it is secluded', () => {
  expect(found('recipes')).toEqual(['notepad Recipes (notebook)']);
  expect(found('diary')).toEqual([]);
});

test('built-in pages and help are found by their names', () => {
  expect(found('all tasks')).toEqual(['view All tasks ()']);
  expect(found('feed box')[0]).toMatch(/^help Feed Box \(A live list/);
  expect(found('  ')).toEqual([]);
});

test('with a test only tasks are searched, and without a query the oldest comes first', () => {
  const only = (task: { status: string }) => task.status === 'open';
  expect(found('garden', { only })).toEqual(['task Buy leeks (Inbox)', 'task Rake the garden (Garden jobs)']);
  expect(found('', { only })).toEqual(['task Buy leeks (Inbox)', 'task Rake the garden (Garden jobs)']);
  expect(findAnything(plan, '', 1, { only }).results.map(({ score }) => score)).toEqual([1]);
});

describe('in a space', () => {
  test('what belongs elsewhere is not found', () => {
    const kinds = (space: string) => withSpace(space, () => found('garden').map((line) => line.slice(0, 20)));
    expect(kinds('sp-work')).toEqual([
      'pillar Garden (pilla',
      'list Garden jobs (li',
      'project Garden shed ',
      'habit Garden walk (h',
      'tag #garden/beds (ta',
      'task Rake the garden',
    ]);
    expect(kinds('personal')).not.toContain('list Garden jobs (li');
  });
});

test.each<[SearchResultKind, string]>([
  ['view', 'a b'],
  ['dashboard', 'views?q=a%20b'],
  ['list', 'list?q=a%20b'],
  ['tag', 'tag?q=a%20b'],
  ['page', 'notepads'],
  ['help', 'start'],
])('a %s is at %s', (kind, route) => {
  expect(searchResultRoute({ kind, id: 'a b' })).toBe(route);
});
