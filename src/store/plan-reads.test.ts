import { expect, test } from 'vitest';
import { makePlan, makeTask } from '#kit/plans.ts';
import type { TrashEntry } from '#plan/document/change-types.ts';
import { emptyPlan } from '#plan/document/empty-plan.ts';
import { planReads } from './plan-reads.ts';
import { PlanStore } from './plan-store.ts';

const storeOf = (plan = emptyPlan()) => new PlanStore(plan, { save: async () => {} });
const names = Object.keys(planReads) as (keyof typeof planReads)[];

test('the store answers for every collection of a plan, also for those that the plan lacks', () => {
  const store = storeOf();
  store.replaceAll(emptyPlan() as ReturnType<typeof makePlan>);
  const before = JSON.stringify(store.data);
  const { calendar, checkInPrefs, stages, ...others } = Object.fromEntries(
    names.map((name) => [name, store[name]]),
  );
  expect(calendar).toEqual({ connectedAs: null, sources: [], lastSyncedAt: null, lastError: null });
  expect(checkInPrefs).toMatchObject({ enabled: false, morning: '07:30', midday: null, weeklyDay: 0 });
  expect(stages).toHaveLength(5);
  expect(Object.keys(others)).toHaveLength(23);
  for (const [name, read] of Object.entries(others)) expect(read, name).toEqual([]);
  expect(JSON.stringify(store.data)).toBe(before);
});

test('what has an order is read in it, and what is a collection is read as it is', () => {
  const unsorted = [1, 0].map((order) => ({ id: `f-${order}`, name: '', hue: 0, order, open: true }));
  const stages = unsorted.map(({ id, order }) => ({ id, label: id, hue: 0, order }));
  const templates = unsorted.map(({ id, order }) => ({ id, name: id, createdAt: '', order, tasks: [] }));
  const store = storeOf(
    makePlan({
      tasks: [makeTask('Dig', { tags: ['home/garden'] })],
      boardFolders: unsorted,
      viewFolders: unsorted,
      templates,
      settings: { stages, declaredTags: ['zoo'] },
    }),
  );
  for (const name of ['boardFolders', 'viewFolders', 'templates', 'stages'] as const)
    expect(store[name].map(({ id }) => id)).toEqual(['f-0', 'f-1']);
  expect(store.tags).toEqual(['home', 'home/garden', 'zoo']);
  expect(store.lists).toBe(store.data.lists);
  expect(store.entries).toBe(store.data.habitEntries);
});

test('reading the trash drops what was deleted more than 30 days ago', () => {
  const entry = (id: string, days: number): TrashEntry => ({
    ...{ id, kind: 'task', title: id, count: 1, changes: [] },
    deletedAt: new Date(Date.now() - days * 86_400_000).toISOString(),
  });
  const store = storeOf(makePlan({ trash: [entry('new', 29), entry('old', 31)] }));
  expect(store.trash.map(({ id }) => id)).toEqual(['new']);
  expect(store.data.trash).toHaveLength(1);
});
