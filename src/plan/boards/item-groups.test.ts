import { expect, test } from 'vitest';
import { makePillar, makePlan, makeTask } from '#kit/plans.ts';
import { groupTasks } from './item-groups.ts';
import { sortTasks } from './item-sorting.ts';

const today = '2026-03-10';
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
const at = { plan, today };
const titles = (tasks: readonly { title: string }[]) => tasks.map(({ title }) => title).join(' ');

test.each([
  ['board', 'due', 'old early noon loose idea', 'loose idea noon early old'],
  ['feed', 'time', 'old early noon idea loose', 'loose idea noon early old'],
  ['tasks', 'due', 'old noon early loose idea', 'noon early old loose idea'],
] as const)('tasks by date in the way of the page "%s", and reversed', (page, sort, usual, reversed) => {
  expect(titles(sortTasks(page, plan.tasks, sort, false, at))).toBe(usual);
  expect(titles(sortTasks(page, plan.tasks, sort, true, at))).toBe(reversed);
});

test.each([
  ['board', 'Art: noon | Unknown: idea | Unknown: old | Zen: early | No pillar: loose'],
  ['feed', 'Zen: early | Art: noon | No pillar: loose | A pillar that has gone: idea old'],
  ['tasks', 'Zen: early | Art: noon | No pillar: loose idea old'],
] as const)('tasks by pillar in the way of the page "%s", also when it was deleted', (page, expected) => {
  const groups = groupTasks(page, plan.tasks, 'pillar', at);
  expect(groups.map(({ label, items }) => `${label}: ${titles(items)}`).join(' | ')).toBe(expected);
});
