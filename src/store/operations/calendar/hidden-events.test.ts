import { expect, test } from 'vitest';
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
