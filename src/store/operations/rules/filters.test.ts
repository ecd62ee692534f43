import { expect, test } from 'vitest';
import { makeList } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';

test('saving the same search again renames the saved filter', () => {
  const store = makeStore();
  const filter = store.saveFilter('', ' tag:home ');
  expect(filter).toMatchObject({ name: 'tag:home', query: 'tag:home' });
  expect(store.saveFilter('Home', 'tag:home')).toBe(filter);
  expect(store.data.filters).toMatchObject([{ name: 'Home' }]);
  store.updateFilter(filter.id, { name: ' ' });
  expect(filter.name).toBe('tag:home');
});

test('a deleted filter is removed from the pages and links that offered it, and undo puts it back there', () => {
  const store = makeStore();
  const [one, two] = [store.saveFilter('One', 'one'), store.saveFilter('Two', 'two')];
  store.toggleQuickFilter('tasks', two.id);
  store.toggleQuickFilter('tasks', one.id);
  store.addShortcut('filter', one.id);
  store.addShortcut('link', 'https://example.com/');
  const offered = () => store.quickFiltersFor('tasks').map(({ name }) => name);

  store.deleteFilter(one.id);
  expect([offered(), store.data.settings.quickFilters?.tasks]).toEqual([['Two'], [two.id]]);
  expect(store.data.shortcuts.map(({ targetType }) => targetType)).toEqual(['link']);
  store.undo();
  expect(offered()).toEqual(['Two', 'One']);
  expect(store.data.shortcuts).toHaveLength(2);
  store.toggleQuickFilter('tasks', two.id);
  expect(offered()).toEqual(['One']);
});

test('a keyword files tasks in one place only, and is free again once its list is gone', () => {
  const store = makeStore({ lists: [makeList('Garden'), makeList('Work')] });
  expect(store.addSmartKeyword('  lawn   mower ', 'list', 'l-garden')).toBeNull();
  expect(store.addSmartKeyword('Lawn Mower', 'list', 'l-work')).toEqual({ takenBy: 'Garden' });
  expect(store.smartKeywords).toEqual([{ word: 'lawn mower', kind: 'list', id: 'l-garden' }]);
  store.data.lists = [makeList('Work')];
  expect(store.addSmartKeyword('Lawn Mower', 'list', 'l-work')).toBeNull();
  expect(store.smartKeywords).toEqual([{ word: 'Lawn Mower', kind: 'list', id: 'l-work' }]);
  store.removeSmartKeyword('LAWN MOWER');
  expect(store.smartKeywords).toEqual([]);
});
