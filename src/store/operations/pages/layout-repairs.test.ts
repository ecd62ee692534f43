import { expect, test, vi } from 'vitest';
import { makeStore } from '#kit/stores.ts';
import type { Block, Dashboard, DashboardRow } from '#plan/document/layout-types.ts';
import { allLayoutBlocks } from '#plan/pages/layout-model.ts';

const block = (kind: string, config: Block['config'] = {}): Block => ({ id: `bl-${kind}`, kind, config });
const row = (...blocks: Block[]): DashboardRow => ({
  id: 'dr-1',
  height: 0,
  columns: [{ id: 'dc-1', blocks }],
});
const view = (id: string, rows: DashboardRow[], target = 'today'): Dashboard => ({
  id,
  name: id,
  order: 0,
  target,
  rows,
});

test('layouts that share an id get their own, and own views a header and a footer', () => {
  const store = makeStore({
    dashboards: [
      view('db-1', [row(block('text'))]),
      view('db-1', [row()]),
      view('db-3', [row()], 'dashboard'),
    ],
    settings: { layouts: { views: 'db-1', today: 'db-1' } },
  });
  expect(store.ensureViewSkeleton()).toBe(true);
  const [, other, own] = store.data.dashboards;
  expect(other?.id).not.toBe('db-1');
  expect(own?.rows.map(({ part, hidden }) => [part, hidden])).toEqual([
    ['header', true],
    [undefined, undefined],
    ['footer', true],
  ]);
  expect(store.data.settings.layouts).toEqual({ today: 'db-1' });
  expect(store.ensureViewSkeleton()).toBe(false);
});

test('blocks of earlier versions are replaced or removed, also inside tabs', () => {
  const tab = (id: string, held: Block) => ({ id, name: id, block: held });
  const tabs = block('tabs', {
    tabs: [
      tab('a', block('tasks', { scope: 'inbox' })),
      tab('b', block('starfield')),
      tab('c', block('text')),
    ],
  });
  const blocks = [
    block('tasks', { scope: 'stalled' }),
    block('habits'),
    block('climb'),
    block('items', { slot: 'band' }),
    block('items', { slot: 'main' }),
    tabs,
  ];
  const store = makeStore({ dashboards: [view('db-1', [row(...blocks)])] });
  const repair = () => [store.retireListBlocks(), store.removeHeaderItems(), store.removeRetiredPlayBlocks()];
  expect(repair()).toEqual([true, true, true]);
  const kinds = store.data.dashboards.flatMap(allLayoutBlocks).map(({ kind }) => kind);
  expect(kinds).toEqual(['tasks', 'feed', 'items', 'tabs', 'feed', 'text']);
  const held = store.data.dashboards.flatMap(allLayoutBlocks).find(({ id }) => id === tabs.id);
  expect(held?.config.tabs).toMatchObject([{ id: 'a' }, { id: 'b', block: null }, { id: 'c' }]);

  const told = vi.fn();
  store.subscribe(told);
  expect(repair()).toEqual([false, false, false]);
  expect(told).not.toHaveBeenCalled();
});

test('a repair that had nothing to do runs again after a change', () => {
  const store = makeStore({ dashboards: [view('db-1', [row()])] });
  expect(store.removeRetiredPlayBlocks()).toBe(false);
  store.editDashboard('db-1', ({ rows }) => rows[0]?.columns[0]?.blocks.push(block('climb')));
  expect(store.removeRetiredPlayBlocks()).toBe(true);
});
