import { expect, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { newPlan } from '#plan/upgrade/upgrade.ts';
import { PlanStore } from '#store/plan-store.ts';
import { seedDemoPlan } from './demo-plan.ts';

function demoOn(day: string): PlanStore {
  setClock(`${day}T10:00:00Z`);
  const store = new PlanStore(newPlan(), { save: async () => {} });
  seedDemoPlan(store);
  return store;
}

// A Wednesday.
const today = '2024-05-15';

test('the demo shows a plan in use, without any undo steps or trash', () => {
  const store = demoOn(today);
  const { data } = store;
  expect([store.canUndo, store.trash]).toEqual([false, []]);
  expect(data.activity?.map(({ kind }) => kind)).toEqual(['logged', 'logged', 'logged']);
  expect(data.tasks).toHaveLength(16);
  const listed = store.visibleLists().map(({ name, lanes = [] }) => [name, lanes.map((lane) => lane.name)]);
  expect(listed).toEqual([
    ['PMP Certification', ['To do', 'Doing', 'Done']],
    ['Lose 30', ['To do', 'Doing', 'Done']],
    ['Home', ['To do', 'Done']],
  ]);
  const doing = data.tasks.filter((task) => task.status === 'done');
  expect(doing).toHaveLength(4);
  expect(data.tasks.find((task) => task.scheduledStart === '15:15')?.repeat?.days).toEqual([1, 2, 3, 4, 5]);
  const stages = new Set(data.goals.map(({ status }) => status));
  expect([...stages].sort()).toEqual(['achieved', 'active', 'dormant', 'maintaining']);
});

test('habits have marks up to today, and complete ones for the three weeks before', () => {
  const { data } = demoOn(today);
  const daily = data.habits.at(-1);
  const days = data.habitEntries.filter(({ habitId }) => habitId === daily?.id).map(({ date }) => date);
  expect(days).toHaveLength(3 * 7 + 3);
  expect(days?.toSorted().at(-1)).toBe(today);
});

test('on any weekday, the calendar has events around today, and the exam is on the next June 30', () => {
  const { data } = demoOn(today);
  const workdays = data.events.filter(({ title }) => title === 'Stand-up').map(({ date }) => date);
  expect([workdays.length, workdays[0], workdays.at(-1)]).toEqual([20, '2024-05-06', '2024-05-31']);
  const onSunday = demoOn('2024-05-19').data.events.filter(({ date }) => date === '2024-05-19');
  expect(onSunday.map(({ title }) => title)).toEqual(['Cabin by the lake', 'Dinner at Grandma’s']);
  expect(data.goals[0]?.targetDate).toBe('2024-06-30');
  expect(demoOn('2024-06-30').data.goals[0]?.targetDate).toBe('2024-06-30');
  expect(demoOn('2024-07-01').data.goals[0]?.targetDate).toBe('2025-06-30');
});
