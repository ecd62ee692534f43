import { beforeEach, expect, onTestFinished, test } from 'vitest';
import { setExperimentsHook } from '#foundation/build-settings.ts';
import { makeDiv } from '#foundation/ui/element.ts';
import { pushOverlayHistory } from '#foundation/ui/overlay-history.ts';
import { openWindow } from '#foundation/ui/windows.ts';
import { makeList } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import type { PlanSettings } from '#plan/document/settings-types.ts';
import { registerPages } from './page-builders.ts';
import { currentPlannerTab, setPlannerTab } from './planner-tab.ts';
import { ShellCore } from './shell-core.ts';
import { onLeavePage } from './shell-state.ts';
import { extraPages, pageTable } from './tables/pages.ts';

const screen = () => document.createElement('div');
registerPages(
  Object.fromEntries([...pageTable.map(({ id }) => id), ...extraPages].map((id) => [id, screen])),
);

class BareShell extends ShellCore {
  begin(): void {
    this.chooseStartRoute();
    const follow = () => this.followAddress();
    addEventListener('hashchange', follow);
    onTestFinished(() => removeEventListener('hashchange', follow));
  }
  get route(): [string, string] {
    return [this.current, this.query];
  }
}

function openAt(hash: string, settings: Partial<PlanSettings> = {}): BareShell {
  history.replaceState(null, '', `#${hash}`);
  const lists = [makeList('Garden', { id: 'l:1' })];
  const shell = new BareShell(makeStore({ settings, lists }), document.createElement('div'));
  shell.begin();
  return shell;
}

async function type(hash: string): Promise<void> {
  const changed = new Promise((resolve) => addEventListener('hashchange', resolve, { once: true }));
  location.hash = hash;
  await changed;
}

beforeEach(() => setPlannerTab('month'));

test.each([
  // The requested page, the resulting page and query, the tab of the planner, the address
  [['tasks', 'milk & eggs'], ['tasks', 'milk & eggs'], 'month', '#tasks?q=milk%20%26%20eggs'],
  [['tasks?q=two%20words'], ['tasks', 'two words'], 'month', '#tasks?q=two%20words'],
  [['dailyplan', 'x'], ['planner', ''], 'today', '#planner'],
  [['planner', 'week'], ['planner', ''], 'week', '#planner'],
  [['planner', 'elsewhen'], ['planner', 'elsewhen'], 'month', '#planner?q=elsewhen'],
  [['huddle'], ['planhome', ''], 'month', '#planhome'],
  [['visions', 'v1'], ['goals', 'v1'], 'month', '#goals?q=v1'],
  [['nowhere', 'x'], ['today', ''], 'month', '#today'],
  [['tags'], ['today', ''], 'month', '#today'],
] as const)('going to %j', ([page, query], route, tab, address) => {
  const shell = openAt('calendar');
  shell.go(page, query);
  expect([shell.route, currentPlannerTab(), location.hash]).toEqual([route, tab, address]);
});

test.each([
  ['list?q=l-inbox', {}, ['list', 'l-inbox']],
  ['week', { openOn: 'tasks' }, ['week', '']],
  ['', { openOn: 'list:l:1' }, ['list', 'l:1']],
  ['', { openOn: 'list:l-gone' }, ['today', '']],
  ['', { openOn: 'views:v-gone' }, ['today', '']],
  ['', { openOn: 'gone' }, ['today', '']],
  ['', {}, ['today', '']],
  ['local', { openOn: 'tasks' }, ['today', '']],
  ['nowhere', { openOn: 'tasks' }, ['today', '']],
] as const)('the address "#%s" with the settings %j opens %j', (hash, settings, route) => {
  expect(openAt(hash, settings).route).toEqual(route);
});

test('the address of the views opens the first one if it names none', () => {
  const shell = openAt('calendar');
  const { id } = shell.store.addDashboard('Money');
  shell.go('views');
  expect([shell.route, location.hash]).toEqual([['views', id], '#views']);
});

test("a page of test features can't be opened while they are off, not even through its address", async () => {
  const shell = openAt('tasks', { experimental: false });
  setExperimentsHook(() => true);
  shell.go('matrix');
  expect(shell.route).toEqual(['today', '']);
  shell.go('tasks');
  await type('matrix');
  expect([shell.route, location.hash]).toEqual([['today', ''], '#today']);
  expect(shell.modesShown()).toEqual(['orvane', 'do', 'notes', 'calendar']);
});

test('the page follows the address, an unknown address is reverted, and a page can change its own query', async () => {
  const shell = openAt('tasks');
  await type('notes?q=a%2Fb');
  expect(shell.route).toEqual(['notes', 'a/b']);
  await type('nowhere');
  expect([shell.route, location.hash]).toEqual([['notes', 'a/b'], '#notes?q=a%2Fb']);

  const changed = new Promise((resolve) => addEventListener('hashchange', resolve, { once: true }));
  shell.setQuery('two words');
  await changed;
  expect([shell.route, location.hash]).toEqual([['notes', 'two words'], '#notes?q=two%20words']);
});

test('the address of a planner tab opens that tab, even if the planner is already open', async () => {
  const shell = openAt('planner?q=week');
  expect([shell.route, currentPlannerTab(), location.hash]).toEqual([['planner', ''], 'week', '#planner']);
  await type('planner?q=tomorrow');
  expect([currentPlannerTab(), location.hash]).toEqual(['tomorrow', '#planner']);
});

test('a move works even while the browser is still removing the history entry of a closed window', async () => {
  const shell = openAt('tasks');
  pushOverlayHistory(() => {})();
  await new Promise((resolve) => setTimeout(resolve));
  const arrived = new Promise((resolve) => addEventListener('hashchange', resolve, { once: true }));
  shell.go('calendar');
  await arrived;
  expect([shell.route, location.hash]).toEqual([['calendar', ''], '#calendar']);
});

test('each Back returns to the previous page, skips closed windows, and ends at the address without a page', async () => {
  const shell = openAt('', { openOn: 'week' });
  shell.go('tasks');
  pushOverlayHistory(() => {})();
  shell.go('notes');
  history.back();
  await expect.poll(() => shell.current).toBe('tasks');
  history.back();
  await expect.poll(() => shell.current).toBe('week');
});

test('what is open on a page or over it is closed only by a move to another page or query', () => {
  const shell = openAt('tasks');
  const closed: string[] = [];
  const openSomeWindow = (name: string, backdrop?: HTMLElement) => {
    openWindow({ box: makeDiv(''), backdrop, onClose: () => closed.push(name) });
  };
  onLeavePage(() => closed.push(shell.route.join()));
  openSomeWindow('sheet', makeDiv(''));
  openSomeWindow('menu');
  shell.go('tasks');
  expect(closed).toEqual([]);
  shell.go('tasks', 'milk');
  shell.go('notes');
  expect(closed).toEqual(['menu', 'sheet', 'tasks,', 'tasks,milk']);
});

test('a mode opens with the page that the person has put first', () => {
  const settings = { navOrder: ['s:sc1', 'v:week', 'v:today'], hiddenViews: [] as string[] };
  const shell = openAt('tasks', settings);
  expect([shell.topPage('do', 'today'), shell.topPage('notes', 'notes')]).toEqual(['week', 'notes']);
  shell.store.toggleViewHidden('week');
  expect(shell.topPage('do', 'today')).toBe('today');
});
