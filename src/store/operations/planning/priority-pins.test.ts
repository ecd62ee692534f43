import { expect, test } from 'vitest';
import { makeGoal, makeHabit, makeTask } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';

test('pinning something that is already pinned opens no undo step', () => {
  const store = makeStore({ tasks: [makeTask('Call')] });
  store.setStarred('task', 't-call', true);
  store.setStarred('task', 't-call', true);
  expect(store.undo()).toBe('Added a Priority Pin');
  expect(store.data.tasks[0]?.starred).toBeUndefined();
  expect(store.canUndo).toBe(false);
});

test('only the 2000 events pinned last stay pinned', () => {
  const store = makeStore({ settings: { pinnedEvents: Array.from({ length: 2000 }, (_, n) => `e${n}`) } });
  store.setEventPinned('new', true);
  expect(store.data.settings.pinnedEvents).toHaveLength(2000);
  expect(store.data.settings.pinnedEvents?.[0]).toBe('e1');
});

test('pins go on and off, each time in one step', () => {
  const store = makeStore({ goals: [makeGoal('Run')], habits: [makeHabit('Jog')] });
  const before = structuredClone(store.data.goals);
  const setAll = (pin: boolean) => {
    store.setGoalPinned('g-run', pin);
    store.setHabitPinned('hb-jog', pin);
    store.setMilestonePinned('g-run', 'ms-1', pin);
  };
  setAll(true);
  setAll(true);
  expect(store.data.goals[0]).toMatchObject({ pinned: true, pinnedMilestones: ['ms-1'] });
  expect(store.data.habits[0]?.pinned).toBe(true);
  setAll(false);
  expect(store.data.goals).toMatchObject(before);
  expect(store.data.goals[0]).not.toHaveProperty('pinnedMilestones');
  const undone = Array.from({ length: 6 }, () => store.undo());
  expect(undone).toEqual([
    ...Array(3).fill('Removed a Priority Pin'),
    ...Array(3).fill('Added a Priority Pin'),
  ]);
});
