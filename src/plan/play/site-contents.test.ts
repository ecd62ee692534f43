import { beforeEach, expect, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { makeGoal, makeHabit, makeList, makePillar, makePlan, makeTask } from '#kit/plans.ts';
import type { HabitEntry } from '#plan/document/habit-types.ts';
import type { BlockConfig } from '#plan/document/layout-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { PlayItem } from './play-items.ts';
import { siteContents } from './site-contents.ts';

// A Wednesday; its week begins on Monday the 9th.
beforeEach(() => setClock('2026-11-11T12:00:00Z', 'America/New_York'));

const titles = (items: readonly PlayItem[]) => items.map(({ title }) => title).join(', ');
const contentsOf = (plan: PlanDocument, config: BlockConfig = {}) => siteContents(plan, { config });
const done = (title: string, doneAt: string, fields = {}) =>
  makeTask(title, { status: 'done', doneAt, ...fields });

test('a period holds what was finished in it by the clock of the plan, in the order of finishing', () => {
  const mark = (date: string, state: HabitEntry['state'], habitId = 'hb-run') => ({ habitId, date, state });
  const plan = makePlan({
    tasks: [
      done('late', '2026-11-11T15:00:00.000Z'),
      done('early', '2026-11-09T15:00:00.000Z'),
      // Still Sunday in New York, and so last week.
      done('sunday', '2026-11-09T03:00:00.000Z'),
      makeTask('open'),
    ],
    habits: [makeHabit('run')],
    habitEntries: [
      mark('2026-11-10', 'done'),
      mark('2026-11-09', 'auto'),
      mark('2026-11-11', 'partial'),
      mark('2026-11-11', 'done', 'gone'),
    ],
  });
  expect(titles(contentsOf(plan).finished)).toBe('early, run, late');
  const day = contentsOf(plan, { period: 'day' });
  expect([day.siteKey, titles(day.finished)]).toEqual(['day:2026-11-11', 'late']);
  expect(contentsOf(plan).siteKey).toBe('week:2026-11-09');
});

test('the yard holds what is planned for the period and all that is overdue', () => {
  const plan = makePlan({
    lists: [makeList('Attic', { archivedAt: '2026-01-01T00:00:00.000Z' })],
    tasks: [
      makeTask('friday', { scheduledFor: '2026-11-13' }),
      makeTask('next week', { scheduledFor: '2026-11-17' }),
      makeTask('due sunday', { deadline: '2026-11-15' }),
      makeTask('planned later than due', { scheduledFor: '2026-11-14', deadline: '2026-11-10' }),
      makeTask('last week', { scheduledFor: '2026-11-03' }),
      makeTask('put away', { scheduledFor: '2026-11-12', listId: 'l-attic' }),
      makeTask('some day'),
    ],
  });
  const { planned, past } = contentsOf(plan);
  expect(planned.map(({ title, overdue }) => title + (overdue ? '!' : ''))).toEqual([
    'last week!',
    'friday',
    'planned later than due!',
    'due sunday',
  ]);
  expect(past.map(({ from, left }) => [from, titles(left)])).toEqual([
    ['2026-10-19', ''],
    ['2026-10-26', ''],
    ['2026-11-02', 'last week'],
  ]);
});

test('an earlier period shows its four busiest groups, and counts what was done later as left over', () => {
  const names = ['a', 'b', 'b', 'c', 'c', 'd', 'e', 'e', 'e'];
  const plan = makePlan({
    lists: [...new Set(names)].map((name, at) => makeList(name, { hue: at * 10 })),
    tasks: [
      ...names.map((name, at) =>
        done(`${name}${at}`, `2026-11-04T1${at}:00:00.000Z`, { listId: `l-${name}` }),
      ),
      done('done late', '2026-11-10T15:00:00.000Z', { scheduledFor: '2026-11-06', listId: 'l-a' }),
      done('let go', '2026-11-10T15:00:00.000Z', { scheduledFor: '2026-11-06', status: 'released' }),
    ],
  });
  const lastWeek = contentsOf(plan).past.at(-1);
  expect(lastWeek?.groups).toEqual([
    { n: 3, hue: 40 },
    { n: 2, hue: 10 },
    { n: 2, hue: 20 },
    { n: 1, hue: 0 },
  ]);
  expect(titles(lastWeek?.left ?? [])).toBe('done late');
  expect(contentsOf(plan, { past: false }).past).toEqual([]);
});

test('items take the colour of their group, and groups that are off are left out everywhere', () => {
  const plan = makePlan({
    pillars: [makePillar('Health', { hue: 200 })],
    goals: [makeGoal('Swim', { pillarId: 'p-health' })],
    lists: [makeList('Garden', { hue: 30, pillarId: 'p-health' }), makeList('Errands')],
    tasks: [
      done('dig', '2026-11-10T15:00:00.000Z', { listId: 'l-garden' }),
      done('train', '2026-11-10T16:00:00.000Z', { goalId: 'g-swim' }),
      makeTask('post', { listId: 'l-errands', scheduledFor: '2026-11-11' }),
      done('shop', '2026-11-04T16:00:00.000Z', { listId: 'l-errands' }),
    ],
  });
  const huesOf = (config: BlockConfig) => contentsOf(plan, config).finished.map(({ hue }) => hue);
  expect(huesOf({ by: 'board' })).toEqual([30, 200]);
  expect(huesOf({ by: 'pillar' })).toEqual([200, 200]);
  expect(huesOf({ by: 'board', groups: { 'l-garden': { hue: 90 } } })).toEqual([90, 200]);
  expect(huesOf({ by: 'pillar', groups: { 'p-health': { hue: 90 } } })).toEqual([90, 90]);
  // Settings from outside may contain anything.
  expect(huesOf({ groups: { 'l-garden': { hue: 'red)' } } })).toEqual([30, 200]);
  expect(huesOf({ groups: 'none' })).toEqual([30, 200]);

  const without = contentsOf(plan, { groups: { 'l-errands': { off: true } } });
  expect([without.planned, without.past.at(-1)?.groups]).toEqual([[], []]);
});
