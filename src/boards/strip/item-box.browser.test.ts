import { afterEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { closeSideWindow } from '#foundation/ui/side-window.ts';
import { makeBlock, makeLayout, makeRow, openPage } from '#kit/pages.ts';
import { makeHabit, makeList, makeTask } from '#kit/plans.ts';
import { choose, pressKey } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import { closeArrange, openArrange } from '#pages/arrange/arrange-mode.ts';
import { pageTools } from '#pages/page-state.ts';
import '#kit/page-tools.ts';
import './item-box.ts';

afterEach(() => document.body.replaceChildren());

test('the settings button of the box doesn’t cover the buttons in the heads of its columns', async () => {
  await page.viewport(1200, 800);
  const layout = makeLayout([makeRow([[makeBlock('items')]])], { target: 'list:l-home' });
  openPage(layout, { lists: [makeList('Home')], dashboards: [layout] }, { view: 'list', query: 'l-home' });
  const add = document.querySelector<HTMLElement>('.bcol-add') ?? document.body;
  const { left, top, width, height } = add.getBoundingClientRect();
  expect(add.contains(document.elementFromPoint(left + width / 2, top + height / 2))).toBe(true);
});

test('the filter of the page also applies to the list’s own columns and to done tasks', () => {
  const layout = makeLayout([makeRow([[makeBlock('items')]])], {
    target: 'list:l-home',
    lens: { text: 'paint' },
  });
  const onHome = { listId: 'l-home' };
  const plan = {
    lists: [makeList('Home')],
    dashboards: [layout],
    tasks: [
      makeTask('Paint the door', onHome),
      makeTask('Mop', onHome),
      makeTask('Buy paint', { ...onHome, status: 'done', doneAt: new Date().toISOString() }),
    ],
    habits: [makeHabit('Sweep', onHome)],
  };
  openPage(layout, plan, { view: 'list', query: 'l-home' });
  const shown = document.body.textContent;
  expect(shown).toContain('Paint the door');
  expect(shown).toContain('Show 1 done');
  expect(shown).not.toMatch(/Mop|Sweep/);
});

test.each([
  ['an archived list still shows everything that was done on it', '2026-01-01T08:00:00Z', 'Show 1 done'],
  ['a list in use shows only what was done lately', undefined, 'Add a task'],
])('%s', (_, archivedAt, says) => {
  const layout = makeLayout([makeRow([[makeBlock('items')]])], { target: 'list:l-home' });
  const plan = {
    lists: [makeList('Home', { ...(archivedAt && { archivedAt }) })],
    dashboards: [layout],
    tasks: [makeTask('Mop', { listId: 'l-home', status: 'done', doneAt: '2024-05-01T08:00:00Z' })],
  };
  openPage(layout, plan, { view: 'list', query: 'l-home' });
  expect(document.body.textContent).toContain(says);
});

test.each([
  ['a view', undefined],
  ['the page of the list', 'list:l-home'],
])('groups that are moved in a box on %s have another order there, and nowhere else', (_, target) => {
  const config = { group: 'impact', ...(!target && { board: 'list:l-home' }) };
  const layout = makeLayout(
    [makeRow([[makeBlock('items', { config })]])],
    target ? { target, isDefault: true } : {},
  );
  const plan = { lists: [makeList('Home')], dashboards: [layout] };
  const { store } = openPage(layout, plan, { view: 'list', query: target ? 'l-home' : '' });
  const heads = () => [...document.querySelectorAll<HTMLElement>('.bcol-label')];
  heads()[0]?.focus();
  pressKey('ArrowDown', { altKey: true });
  expect(heads().map((head) => head.textContent)).toEqual(['Medium', 'High', 'Low']);
  expect(store.data.dashboards).toHaveLength(1);
});

test.each([
  ['what was changed here outside the layout', false, [undefined, undefined]],
  ['only what no other device has changed since', true, ['list', 'Ideas']],
])('Discard takes back %s', (_, isChangedElsewhere, after) => {
  const lanes = ['Ideas', 'Doing', 'Ready'].map((name, order) => ({ id: name, name, order }));
  const other = makeBlock('items', { id: 'other', config: { board: 'list:l-work' } });
  const layout = makeLayout([makeRow([[makeBlock('items'), other]])], {
    target: 'list:l-home',
    isDefault: true,
  });
  const plan = { lists: [makeList('Home', { lanes }), makeList('Work')], dashboards: [layout] };
  const host = {
    page: { view: 'list', query: 'l-home' },
    go() {},
    embeddable: () => [],
    render: () => undefined,
  };
  const { store } = openPage(layout, plan, host.page);
  const chosen = () => [
    store.mainBlockView('list', 'l-work').shape,
    store.lanes('list', 'l-home').find(({ done }) => done)?.id,
  ];
  const set = (block: string, name: string, ...choices: string[]) => {
    pageTools.openBlockSettings(store, layout, block, host);
    for (const choice of choices) choose(name, choice);
    closeSideWindow();
  };

  openArrange(store, layout.id);
  set('other', 'Shape', 'Columns', 'List', 'Columns');
  set('items', 'Move to column', 'Doing', 'Ready');
  expect(chosen()).toEqual(['kanban', 'Ready']);
  if (isChangedElsewhere) {
    const elsewhere = makeStore(structuredClone(store.data));
    elsewhere.setListShape('l-work', 'list');
    elsewhere.setDoneLane('list', 'l-home', 'Ideas');
    store.takeOver(elsewhere.data);
  }
  closeArrange(false);
  expect(chosen()).toEqual(after);
});
