import { beforeEach, expect, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { makePillar, makePlan, makeTask } from '#kit/plans.ts';
import { evaluateFeed } from '#plan/feeds/feed.ts';
import { groupFeedItems } from '#plan/feeds/feed-columns.ts';
import { feedItemTitle, taskItem } from '#plan/feeds/feed-item.ts';
import { defaultFeedSpec } from '#plan/feeds/feed-spec.ts';
import { groupIntoColumns } from './board-columns.ts';
import { sortBoardTasks } from './board-order.ts';
import { normalizeBoardView } from './board-view.ts';
import { groupLensTasks } from './item-groups.ts';
import { sortLensTasks } from './item-sorting.ts';

const today = '2026-03-10';
beforeEach(() => setClock(`${today}T12:00:00Z`));

const plan = makePlan({
  pillars: [makePillar('Zen', { id: 'p-1' }), makePillar('Art', { id: 'p-2', order: 1 })],
  tasks: [
    makeTask('loose', { order: 2 }),
    makeTask('noon', { order: 4, scheduledFor: today, scheduledStart: '12:00', pillarId: 'p-2' }),
    makeTask('early', { order: 3, scheduledFor: today, scheduledStart: '08:00', pillarId: 'p-1' }),
    makeTask('idea', { order: 1, pillarId: 'p-gone' }),
    makeTask('old', { order: 0, scheduledFor: '2026-03-01', pillarId: 'p-lost' }),
  ],
});
const titles = (tasks: readonly { title: string }[]) => tasks.map(({ title }) => title).join(' ');

const feedOrder = (desc: boolean) => {
  const spec = { ...defaultFeedSpec(), group: 'none', sort: 'time', desc };
  return evaluateFeed(plan, spec).columns[0]?.items.map((item) => ({ title: feedItemTitle(item) })) ?? [];
};

test.each([
  {
    page: 'a board',
    sorted: (desc: boolean) => sortBoardTasks(plan.tasks, 'due', desc ? 'desc' : 'asc'),
    usual: 'old early noon idea loose',
    reversed: 'idea loose noon early old',
  },
  {
    page: 'a Feed Box',
    sorted: feedOrder,
    usual: 'old early noon idea loose',
    reversed: 'loose idea noon early old',
  },
  {
    page: 'a block of tasks',
    sorted: (desc: boolean) => sortLensTasks(plan, plan.tasks, 'due', desc),
    usual: 'old noon early loose idea',
    reversed: 'noon early old loose idea',
  },
])('tasks by date on $page, and reversed', ({ sorted, usual, reversed }) => {
  expect([titles(sorted(false)), titles(sorted(true))]).toEqual([usual, reversed]);
});

test('tasks by pillar on every page, also when the pillar was deleted', () => {
  const columns = groupIntoColumns(plan, plan.tasks, normalizeBoardView({ group: 'pillar' }), []);
  expect(columns.map(({ id, label, tasks }) => [id, label, titles(tasks)])).toEqual([
    ['p-2', 'Art', 'noon'],
    ['p-gone', 'Unknown', 'idea'],
    ['p-lost', 'Unknown', 'old'],
    ['p-1', 'Zen', 'early'],
    ['~none', 'No pillar', 'loose'],
  ]);
  const inFeed = groupFeedItems(plan, plan.tasks.map(taskItem), 'pillar');
  expect(inFeed.map(({ key, label, items }) => [key, label, items.map(feedItemTitle).join(' ')])).toEqual([
    ['p-1', 'Zen', 'early'],
    ['p-2', 'Art', 'noon'],
    ['~', 'No pillar', 'loose'],
    ['~gone', 'A pillar that has gone', 'idea old'],
  ]);
  const inBlock = groupLensTasks(plan, plan.tasks, 'pillar');
  expect(inBlock.map(({ key, label, tasks }) => [key, label, titles(tasks)])).toEqual([
    ['p-1', 'Zen', 'early'],
    ['p-2', 'Art', 'noon'],
    ['~', 'No pillar', 'loose idea old'],
  ]);
});
