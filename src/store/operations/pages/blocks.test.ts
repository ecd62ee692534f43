import { expect, test } from 'vitest';
import { makeNote } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import type { Block, Dashboard } from '#plan/document/layout-types.ts';
import { layoutColumns } from '#plan/pages/layout-model.ts';

const layout = (id: string, target: string, blocks: Block[] = []): Dashboard => ({
  id,
  name: id,
  target,
  order: 0,
  rows: [{ id: `${id}-row`, height: 0, columns: [{ id: `${id}-column`, blocks }] }],
});

test('a new block starts with the settings of its kind, which it shares with no other', () => {
  const store = makeStore({
    dashboards: [layout('today', 'today'), layout('list', 'list:l-1')],
    notes: [makeNote('Today', { id: 'pg-today-notes' })],
  });
  const add = (page: string, kind: string, config?: Block['config']) =>
    store.addBlock(page, `${page}-column`, kind, 0, config);

  const feed = add('today', 'feed');
  store.updateBlock('today', feed?.id ?? '', { config: { feed: { limit: 1 } } });
  expect(add('today', 'feed')?.config.feed).not.toMatchObject({ limit: 1 });
  expect(add('today', 'notepad')?.config).toMatchObject({ source: 'note', noteId: 'pg-today-notes' });
  expect(add('today', 'notepad', { noteId: 'n-1' })?.config.noteId).toBe('n-1');
  expect(add('list', 'notepad')?.config.noteId).not.toBe('pg-today-notes');
  expect(add('list', 'items')?.config.slot).toMatch(/^slot-/);
  expect(add('list', 'items', { slot: 'main' })?.config.slot).toBe('main');
  expect(add('nowhere', 'feed')).toBeNull();
});

test('changing a block, also one inside tabs, keeps the settings that are not named', () => {
  const inner: Block = { id: 'inner', kind: 'text', config: { body: 'Hello', card: true } };
  const tabs: Block = { id: 'tabs', kind: 'tabs', config: { tabs: [{ id: 'a', name: 'A', block: inner }] } };
  const store = makeStore({ dashboards: [layout('today', 'today', [tabs])] });
  store.updateBlock('today', 'inner', { title: 'Greeting', config: { body: 'Bye' } });
  store.setBlockConfig('tabs', { card: false });
  const block = { title: 'Greeting', config: { body: 'Bye', card: true } };
  expect(store.data.dashboards.flatMap(layoutColumns)).toMatchObject([
    { blocks: [{ config: { card: false, tabs: [{ id: 'a', block }] } }] },
  ]);
});

test('undo takes back the last change of a page or its blocks, and never which tab is open', async () => {
  const store = makeStore({
    dashboards: [layout('today', 'today', [{ id: 'a', kind: 'tabs', config: {} }])],
  });
  store.updateBlock('today', 'a', { title: 'Notes' });
  store.updateBlock('today', 'a', { config: { card: false } });
  store.setLayoutWidth('today', 'wide');
  await Promise.resolve();
  store.keepBlockConfig('today', 'a', { active: 't2' });
  expect([store.undo(), store.undo(), store.undo()]).toEqual([
    'Changed the page',
    'Changed the block',
    'Renamed the block',
  ]);
  const [page] = store.data.dashboards;
  expect(page).not.toHaveProperty('width');
  expect(page?.rows[0]?.columns[0]?.blocks).toMatchObject([{ config: { active: 't2' } }]);
  expect(store.canUndo).toBe(false);
});

test('a row takes eight columns, one of an old phone layout two, and a layout six rows', () => {
  const store = makeStore({
    dashboards: [layout('page', 'list:l-1'), { ...layout('phone', 'today'), mobile: true }],
  });
  for (let n = 0; n < 9; n++) {
    store.addColumn('page', 'page-row');
    store.addColumn('phone', 'phone-row');
    store.addRow('page', 1);
  }
  const [page, phone] = store.data.dashboards;
  expect(page?.rows).toHaveLength(6);
  expect(page?.rows.map(({ id }) => id).indexOf('page-row')).toBe(0);
  expect(page?.rows[1]?.part).toBe('body');
  expect([page?.rows[0]?.columns.length, phone?.rows[0]?.columns.length]).toEqual([8, 2]);
});
