import { expect, test } from 'vitest';
import { makeList, makePlan, makeTask } from '#kit/plans.ts';
import { PlanStore } from '#store/plan-store.ts';
import { derived, derivedGroups, derivedInOrder, derivedOfEach } from './derived.ts';
import type { Task } from './task-types.ts';

/** A derived count of tasks, and how often it had to be computed. */
function counter() {
  let times = 0;
  const count = derived((plan, listId: string) => {
    times += 1;
    return plan.tasks.filter((task) => task.listId === listId).length;
  });
  return { count, times: () => times };
}

const plan = () => makePlan({ lists: [makeList('Home')], tasks: [makeTask('Paint', { listId: 'l-home' })] });

test('values derived from a plan are cached only while a store reports its changes', () => {
  const { count } = counter();
  const alone = plan();
  expect(count(alone, 'l-home')).toBe(1);
  alone.tasks.pop();
  expect(count(alone, 'l-home')).toBe(0);
});

test('a derived value is cached for each key until something changes that it has read', () => {
  const { count, times } = counter();
  const both = derived((plan) => count(plan, 'l-home') + count(plan, 'l-work'));
  const store = new PlanStore(plan(), { save: async () => undefined });
  const countNow = () => [count(store.data, 'l-home'), both(store.data)];
  expect([countNow(), times()]).toEqual([[1, 1], 2]);

  store.addNote({ title: 'Not a task' });
  expect([countNow(), times()]).toEqual([[1, 1], 2]);
  store.addTask('Mow', { listId: 'l-home' });
  expect([countNow(), times()]).toEqual([[2, 2], 4]);
  store.replaceAll(makePlan());
  expect(countNow()).toEqual([0, 0]);
});

test('operations in one batch see what the earlier ones have changed', () => {
  const { count } = counter();
  const store = new PlanStore(plan(), { save: async () => undefined });
  expect(count(store.data, 'l-home')).toBe(1);
  const seen = store.batch('Added', () => {
    store.addTask('Mow', { listId: 'l-home' });
    return count(store.data, 'l-home');
  });
  expect([seen, count(store.data, 'l-home')]).toEqual([2, 2]);
});

test('values of single records are computed again when their record or something else they read has changed', () => {
  let times = 0;
  const places = derivedOfEach(
    (task: Task) => task,
    (plan) => (task) => {
      times += 1;
      return `${task.title} in ${plan.lists.find(({ id }) => id === task.listId)?.name}`;
    },
  );
  const store = new PlanStore(plan(), { save: async () => undefined });
  store.addTask('Mow', { listId: 'l-home' });
  const placesNow = () => {
    times = 0;
    return [...places(store.data, store.data.tasks).sort(), times];
  };
  expect(placesNow()).toEqual(['Mow in Home', 'Paint in Home', 2]);

  store.updateTask('t-paint', { title: 'Scrub' });
  expect(placesNow()).toEqual(['Mow in Home', 'Scrub in Home', 1]);
  store.addNote({ title: 'Not a task' });
  expect(placesNow()).toEqual(['Mow in Home', 'Scrub in Home', 0]);
  store.renameList('l-home', 'House');
  expect(placesNow()).toEqual(['Mow in House', 'Scrub in House', 2]);
});

test('records are sorted once, and afterwards only changed records are moved', () => {
  let times = 0;
  const openByTitle = derivedInOrder(() => ({
    entryOf: ({ title, status }: Task) => {
      times += 1;
      return status === 'open' ? title : undefined;
    },
    compare: (a: string, b: string) => a.localeCompare(b),
  }));
  const store = new PlanStore(plan(), { save: async () => undefined });
  store.addTask('Mow', { listId: 'l-home' });
  const titlesNow = () => {
    times = 0;
    return [...openByTitle(store.data, store.data.tasks).entries, times];
  };
  expect(titlesNow()).toEqual(['Mow', 'Paint', 2]);
  store.updateTask('t-paint', { title: 'Dust' });
  expect(titlesNow()).toEqual(['Dust', 'Mow', 1]);
  store.addTask('Eat', { listId: 'l-home' });
  expect(titlesNow()).toEqual(['Dust', 'Eat', 'Mow', 1]);
  store.toggleTaskDone('t-paint');
  expect(titlesNow()).toEqual(['Eat', 'Mow', 1]);
});

test('records are grouped by key, and only changed records are looked at again', () => {
  let looks = 0;
  const byWord = derivedGroups('tasks', ({ lists }) => ({ title, listId }) => {
    looks += 1;
    return lists.some(({ id }) => id === listId) ? title.split(' ') : [];
  });
  const store = new PlanStore(plan(), { save: async () => undefined });
  for (const title of ['Mow grass', 'Cut grass']) store.addTask(title, { listId: 'l-home' });
  const withGrass = () => {
    looks = 0;
    return [...(byWord(store.data).get('grass') ?? []).map(({ title }) => title), looks];
  };
  expect(withGrass()).toEqual(['Cut grass', 'Mow grass', 3]);
  expect(byWord(store.data).shared).toHaveLength(1);

  store.updateTask('t-paint', { title: 'Water grass' });
  expect(withGrass()).toEqual(['Cut grass', 'Mow grass', 'Water grass', 1]);
  store.deleteTask(store.data.tasks[1]?.id ?? '');
  expect(withGrass()).toEqual(['Cut grass', 'Water grass', 0]);
  store.data.tasks.reverse();
  store.commit();
  expect(withGrass()).toEqual(['Water grass', 'Cut grass', 2]);
  store.data.tasks = store.data.tasks.map((task) => ({ ...task }));
  store.commit();
  expect(byWord(store.data).get('grass')?.[0]).toBe(store.data.tasks[0]);
  store.renameList('l-home', 'House');
  expect(withGrass()).toEqual(['Water grass', 'Cut grass', 2]);
});
