import { expect, test } from 'vitest';
import { makeGoal, makeList, makeNote } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';

test('a link is named after what it points to, and is removed only when that record is gone', () => {
  const store = makeStore({ goals: [makeGoal('Run')], notes: [makeNote('', { id: 'n-1' })] });
  for (const [type, id] of [
    ['goal', 'g-run'],
    ['goal', 'g-gone'],
    ['note', 'n-1'],
    ['view', 'reviewnow'],
    ['view', 'today'],
    ['link', 'https://www.example.com/'],
  ] as const) {
    store.addShortcut(type, id);
  }
  store.setViewName('today', 'Now');
  const named = () => store.data.shortcuts.map((shortcut) => store.shortcutTarget(shortcut));
  const names = ['Run', 'Missing', '', 'Clean up tasks', 'Now', 'example.com'];
  expect(named().map(({ name }) => name)).toEqual(names);
  store.pruneShortcuts();
  expect(named()).toHaveLength(5);
  expect(named().some(({ missing }) => missing)).toBe(false);
});

test('a folder holds one link to a thing, in its own order, and its links stay when it is deleted', () => {
  const store = makeStore({ lists: [makeList('A'), makeList('B'), makeList('C')] });
  const folderId = store.addShortcutFolder('').id;
  const inFolder = ['l-a', 'l-b', 'l-c'].map((id) => store.addShortcut('list', id, { folderId })?.id ?? '');
  expect(store.addShortcut('list', 'l-a', { folderId })).toBeNull();
  expect(store.addShortcut('list', 'l-a')?.order).toBe(0);

  const order = () =>
    store.data.shortcuts
      .filter((shortcut) => inFolder.includes(shortcut.id))
      .sort((a, b) => a.order - b.order)
      .map(({ targetId }) => targetId);
  store.reorderShortcut(inFolder[2] ?? '', -2);
  expect(order()).toEqual(['l-c', 'l-b', 'l-a']);
  store.reorderShortcut(inFolder[2] ?? '', -1);
  expect(order()).toEqual(['l-c', 'l-b', 'l-a']);

  store.moveShortcut(inFolder[0] ?? '', 'no folder');
  store.deleteShortcutFolder(folderId);
  expect(store.data.shortcuts.map((shortcut) => shortcut.folderId)).toEqual([null, null, null, null]);
});

test('a link keeps its address and icon when it is given invalid ones', () => {
  const store = makeStore();
  const web = store.addShortcut('link', 'https://example.com/');
  const page = store.addShortcut('view', 'today');
  expect(store.setShortcutUrl(web?.id ?? '', 'javascript:alert(1)')).toBe(false);
  expect(store.setShortcutUrl(page?.id ?? '', 'example.org')).toBe(false);
  expect([web?.targetId, page?.targetId]).toEqual(['https://example.com/', 'today']);
  expect(store.setShortcutUrl(web?.id ?? '', 'example.org/a')).toBe(true);
  expect(store.data.shortcuts[0]?.targetId).toBe('https://example.org/a');
  store.setShortcutIcon(web?.id ?? '', 'heart');
  store.setShortcutIcon(web?.id ?? '', 'no such icon');
  expect(store.data.shortcuts[0]?.icon).toBe('heart');
});
