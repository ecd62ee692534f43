import { expect, test } from 'vitest';
import { makeGoal, makeHabit } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';

test('showing a hidden event also shows its series, and showing the last one switches the view of hidden events off', () => {
  const store = makeStore({ settings: { showHiddenEvents: true } });
  const hidden = () => store.data.settings.hiddenEvents;
  const series = { seriesId: 's' };
  store.setEventHidden('a', true, series);
  store.setEventHidden('b', true, { ...series, all: true });
  expect(hidden()).toEqual(['a', 'series:s']);
  expect(store.undoLabel).toBe('Hide series');
  store.setEventHidden('c', true, series);
  expect(hidden()).toEqual(['a', 'series:s', 'c']);
  store.setEventHidden('c', false, series);
  expect([hidden(), store.data.settings.showHiddenEvents]).toEqual([['a'], true]);
  store.setEventHidden('a', false);
  expect([hidden(), store.data.settings.showHiddenEvents]).toEqual([[], false]);
  const step = store.lastUndo;
  store.setEventHidden('a', false);
  expect(store.lastUndo).toBe(step);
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
