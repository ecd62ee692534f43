import { beforeEach, expect, test, vi } from 'vitest';
import { boardSettingsToOpen } from '#boards/board-state.ts';
import { buildGroupSortModel } from '#boards/group-sort/board-group-sort.ts';
import { openPageSettings } from '#boards/settings/page-settings.ts';
import { setClock } from '#kit/clock.ts';
import { openBar } from '#kit/page-bar.ts';
import { makeBlock, makeLayout, makeRow } from '#kit/pages.ts';
import { makeGoal, makeList } from '#kit/plans.ts';
import { button, buttonsNamed, press, pressKey } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import { pageState } from '#pages/page-state.ts';
import { registerOpeners } from '#shell/openers.ts';
import { cells } from '#shell/shell-state.ts';

registerOpeners({ openPageSettings });

const home = makeList('Home');
const run = makeGoal('Run 10 km', { status: 'dormant' });

beforeEach(() => setClock('2026-11-12T09:00:00Z'));

/** The text of the page's heading, including what is beside the name. */
const heading = () => document.querySelector('.bbar-name')?.textContent;

/** Renames the page. */
function rename(name: string, typed: string): void {
  press(name);
  const field = document.activeElement as HTMLInputElement;
  field.value = typed;
  pressKey('Enter');
}

test('a page shows its name, its date if wanted, and the state of a goal', () => {
  const store = makeStore({ lists: [home], goals: [run], settings: { viewDates: { week: 'tomorrow' } } });
  openBar(store, 'today');
  expect(heading()).toBe('Usual today- Thursday Nov 12th');

  openBar(store, 'week');
  expect(heading()).toBe('Usual week');
  store.updateSettings({ titleDate: { week: true, today: false } });
  openBar(store, 'week');
  expect(heading()).toBe('Usual week- Friday Nov 13th');
  openBar(store, 'today');
  expect(heading()).toBe('Usual today');

  openBar(store, 'goal', run.id);
  expect(heading()).toBe('Run 10 kmsomeday');
  openBar(store, 'calendar');
  expect(document.querySelector('.bbar')).toBeNull();
});

test('pages, views, goals and lists can be renamed in place', () => {
  const store = makeStore({
    lists: [home],
    goals: [run],
    dashboards: [makeLayout([makeRow([[]])], { id: 'view', name: 'Money' })],
  });
  openBar(store, 'today');
  rename('Usual today', 'Now');
  expect(store.viewName('today', '')).toBe('Now');
  openBar(store, 'views', 'view');
  rename('Money', 'Savings');
  openBar(store, 'goal', run.id);
  rename('Run 10 km', 'Run');
  openBar(store, 'list', home.id);
  rename('Home', 'House');
  expect([store.data.dashboards[0]?.name, store.data.goals[0]?.title, store.data.lists[0]?.name]).toEqual([
    'Savings',
    'Run',
    'House',
  ]);
  press('Back to All tasks');
  expect(heading()).toBe('Usual tasks');
});

test('a list page with only tasks has nothing to arrange; other pages are arranged from their bar', () => {
  const store = makeStore({ lists: [home], goals: [run] });
  openBar(store, 'list', home.id);
  expect(buttonsNamed('Arrange this list')).toEqual([]);

  const layout = store.editableDefault(`list:${home.id}`);
  store.editDashboard(layout.id, ({ rows }) => rows.push(makeRow([[makeBlock('text')]])));
  openBar(store, 'list', home.id);
  press('Arrange this list');
  expect(pageState.arrangingLayoutId).toBe(layout.id);
  expect(document.querySelector('.bbar')?.textContent).toContain('Arranging');
  expect(buttonsNamed('Home Settings')).toEqual([]);
});

test('a list can be shown as rows or columns, and says when it is grouped', () => {
  const store = makeStore({ lists: [home] });
  const changes = vi.fn();
  const bar = openBar(store, 'list', home.id);
  store.subscribe(changes);
  press('Show this list as List');
  expect(changes).not.toHaveBeenCalled();
  press('Show this list as Columns');
  expect(button('Show this list as Columns').ariaPressed).toBe('true');

  const board = { kind: 'list', id: home.id } as const;
  const model = buildGroupSortModel(store, board);
  model.setGroup('due');
  model.setSplit?.('impact');
  store.setMainBlockView('list', home.id, { groupSeqs: { due: ['today'], time: ['morning'] } });
  bar.drawAnew();
  expect(button('Group & Sort').title).toBe('Grouped by scheduled date');

  buildGroupSortModel(store, board).resetOrder?.();
  expect(buildGroupSortModel(store, board).ordered).toBe(false);
  expect(store.mainBlockView('list', home.id).groupSeqs).toEqual({ time: ['morning'] });
  buildGroupSortModel(store, board).reset();
  bar.drawAnew();
  expect(button('Group & Sort').title).toBe('Group and sort');
  expect(store.mainBlockView('list', home.id)).toMatchObject({ shape: 'kanban', group: 'column' });
  expect(store.mainBlockView('list', home.id)).not.toHaveProperty('split');
});

test('a request made before the page is drawn is carried out once', async () => {
  const store = makeStore({ goals: [run], dashboards: [makeLayout([makeRow([[]])])] });
  boardSettingsToOpen.ask({ id: run.id, section: 'manage' });
  const goal = openBar(store, 'goal', run.id);
  await expect.poll(() => document.querySelector('.sw-pane-name')?.textContent).toBe('Manage');
  expect(boardSettingsToOpen.asked).toBeUndefined();
  press('Close');
  goal.drawAnew();

  cells.newPageMarks.add('view');
  const view = openBar(store, 'views', 'view');
  await expect.poll(() => document.body.textContent).toContain('Add blocks to your new view');
  press('Arrange');
  expect(pageState.arrangingLayoutId).toBe('view');
  view.drawAnew();
  expect(document.querySelector('.page-intro-back')).toBeNull();
});
