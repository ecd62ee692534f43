import { expect, test, vi } from 'vitest';
import { makeTask } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';

test('a page that was hidden while empty shows once it has content, unless the person decided otherwise', () => {
  const hidden = ['tags', 'released', 'blocks'];
  const store = makeStore({ settings: { hiddenViews: hidden, autoHidden: ['tags', 'released'] } });
  const told = vi.fn();
  store.subscribe(told);
  expect(store.revealEarnedViews()).toEqual([]);
  expect(told).not.toHaveBeenCalled();

  store.toggleViewHidden('released');
  store.toggleViewHidden('released');
  store.data.tasks.push(makeTask('Read', { tags: ['books'], status: 'released' }));
  expect(store.revealEarnedViews()).toEqual(['tags']);
  expect(store.data.settings).toMatchObject({ hiddenViews: ['blocks', 'released'], autoHidden: [] });
  expect(store.isViewHidden('tags')).toBe(false);
});

test('a page to which its tab always leads is not hidden, whatever an earlier version has stored', () => {
  const store = makeStore({ settings: { hiddenViews: ['notes', 'chat', 'week'] } });
  expect(['notes', 'chat', 'week'].map((page) => store.isViewHidden(page))).toEqual([false, false, true]);
});

test('a page keeps the name that it was given until that is cleared', () => {
  const store = makeStore();
  store.setViewName('today', ' Now ');
  expect(store.viewName('today', 'Today')).toBe('Now');
  store.setViewName('today', ' ');
  expect(store.viewName('today', 'Today')).toBe('Today');
  store.setNavOrder(['v:week', 'v:today']);
  store.setNavOrder(['v:tasks']);
  expect(store.data.settings.navOrder).toEqual(['v:week', 'v:today', 'v:tasks']);
});
