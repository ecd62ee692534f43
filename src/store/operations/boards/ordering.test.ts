import { expect, test } from 'vitest';
import { makeGoal, makePillar, makeTask } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';

test('arranging records by hand redistributes the order values that they had', () => {
  const store = makeStore({
    pillars: [
      makePillar('A', { order: 5 }),
      makePillar('Hidden', { order: 7 }),
      makePillar('B', { order: 9 }),
      makePillar('C', { order: 12 }),
    ],
  });
  const shown = ['p-a', 'p-b', 'p-c'];
  const orders = () => Object.fromEntries(store.data.pillars.map((pillar) => [pillar.name, pillar.order]));
  store.reorderPillar(shown, 'p-c', 0);
  expect(orders()).toEqual({ C: 5, Hidden: 7, A: 9, B: 12 });
  store.reorderPillar(['p-c', 'p-a', 'p-b'], 'p-c', 3);
  expect(orders()).toEqual({ A: 5, Hidden: 7, B: 9, C: 12 });
  const { revision } = store;
  store.reorderPillar(shown, 'p-hidden', 0);
  store.reorderPillar(['p-a', 'p-gone'], 'p-a', 2);
  expect(store.revision).toBe(revision);
});

test('records with equal order values still end up in the requested sequence', () => {
  const store = makeStore({
    goals: ['A', 'B', 'C'].map((title) => makeGoal(title, { order: 3 })),
    tasks: ['One', 'Two', 'Three'].map((title) => makeTask(title, { order: 3 })),
  });
  const titles = (records: { title: string; order: number }[]) =>
    records.toSorted((a, b) => a.order - b.order).map(({ title }) => title);
  store.reorderGoal(['g-a', 'g-b', 'g-c'], 'g-c', 0);
  expect(titles(store.data.goals)).toEqual(['C', 'A', 'B']);
  store.sequenceTasks(['t-two', 't-three', 't-one']);
  expect(titles(store.data.tasks)).toEqual(['Two', 'Three', 'One']);
  store.deleteTask('t-two');
  store.addTask('New');
  expect(titles(store.data.tasks)).toEqual(['Three', 'One', 'New']);
});
