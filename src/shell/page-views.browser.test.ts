import { expect, test } from 'vitest';
import { makeDiv } from '#foundation/ui/element.ts';
import { makeGoal, makeList } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import { layoutColumns } from '#plan/pages/layout-model.ts';
import { registerPagePieces, registerPages, type ViewHost } from './page-builders.ts';
import { buildScreen, viewHost } from './page-views.ts';
import { ShellCore } from './shell-core.ts';

class StillShell extends ShellCore {}

// Each part is drawn as a word, and a page of blocks as the id of its layout.
let host: ViewHost | undefined;
registerPagePieces({
  renderDashboard: (_store, { id }, itsHost) => {
    host = itsHost;
    return makeDiv('', `[${id}]`);
  },
  renderPageHeaderBar: ({ target, defaultLabel }) => makeDiv('', `${defaultLabel} (${target}) `),
  renderNoteComposer: () => makeDiv('', 'compose '),
  renderTaskComposeLine: () => makeDiv('', 'add a task '),
  renderNoViewsPage: () => makeDiv('', 'no views'),
  renderListLinkedStrip: (_store, id) => makeDiv('', `links of ${id} `),
  renderGoalListsStrip: (_store, id) => makeDiv('', `lists of ${id} `),
});
const own = ({ page, query }: { page: string; query: string }) => makeDiv('', `own ${page} ${query}`);
registerPages({ tasks: own, notes: own, settings: own, calendar: own });

const store = makeStore({ lists: [makeList('Home')], goals: [makeGoal('Run')] });
const shell = new StillShell(store, document.createElement('div'));

function screenOf(page: string, query = ''): HTMLElement {
  shell.current = page;
  shell.query = query;
  return buildScreen(shell);
}

// The ids of blocks are different on each page, so only the kind of the layout is compared.
const textOf = (page: string, query?: string) =>
  screenOf(page, query).textContent?.replace(/\[builtin-(\w+)[^\]]*\]/, '[usual $1]');

test.each([
  ['calendar', '', 'own calendar '],
  ['tasks', 'milk', 'All tasks (tasks) own tasks milk'],
  ['notes', 'nb:np1', 'own notes nb:np1'],
  ['views', '', 'no views'],
  ['views', 'gone', 'no views'],
  ['today', '', 'Today (today) [usual today]'],
  ['tasks', '', 'All tasks (tasks) add a task [usual tasks]'],
  ['notes', '', 'All notes (notes) compose [usual notes]'],
  ['list', 'l-home', 'This page (list:l-home) links of l-home [usual list]'],
  ['list', 'l-gone', expect.stringMatching(/^That list is gone.*All tasks$/)],
  ['goal', 'g-gone', expect.stringMatching(/^That goal is gone/)],
])('the page "%s" with "%s" shows %s', (page, query, text) => {
  expect(textOf(page, query)).toEqual(text);
});

test('the page of a goal is drawn at once when all its parts have loaded, so that none pushes others down', () => {
  registerPagePieces({ hasGoalPieces: () => false });
  expect(textOf('goal', 'g-run')).toBe('This goal (goal:g-run) ');
  registerPagePieces({ hasGoalPieces: () => true });
  expect(textOf('goal', 'g-run')).toBe('This goal (goal:g-run) lists of g-run [usual goal]');
});

test('the page of a goal keeps the strip above its blocks when something there is arranged or sorted', () => {
  const { id } = store.editableDefault('goal:g-run');
  expect(textOf('goal', 'g-run')).toBe(`This goal (goal:g-run) lists of g-run [${id}]`);
});

test('an arranged page shows its layout, with its width and height', () => {
  const layout = store.addLayout('week');
  store.updateDashboard(layout.id, { width: 'wide', height: 'screen' });
  const screen = screenOf('week');
  expect(screen.textContent).toBe(`The week (week) [${layout.id}]`);
  expect({ ...screen.dataset }).toEqual({ bar: 'on', width: 'wide', height: 'screen' });
  expect({ ...screenOf('calendar').dataset }).toMatchObject({ width: 'reading', height: 'page' });
});

test('tasks and notes can still be added above the blocks of an arranged page', () => {
  const [tasks, notes] = ['tasks', 'notes'].map((page) => store.addLayout(page));
  expect(textOf('tasks')).toBe(`All tasks (tasks) add a task [${tasks?.id}]`);
  expect(textOf('notes')).toBe(`All notes (notes) compose [${notes?.id}]`);
});

test('embedded pages are shown without the query of the page around them', () => {
  const view = store.addDashboard('Money');
  store.updateDashboard(view.id, { width: 'reading', height: 'screen' });
  const screen = screenOf('views', view.id);
  expect(screen.textContent).toContain(`[${view.id}]`);
  expect({ ...screen.dataset }).toMatchObject({ width: 'reading', height: 'screen' });
  expect(host?.page).toEqual({ view: 'views', query: view.id });
  expect(host?.render('tasks')?.textContent).toContain('add a task');
  expect(host?.render('calendar')?.textContent).toBe('own calendar ');
  expect([host?.render('settings'), host?.render('chat'), host?.render('pillar')]).toEqual(
    Array(3).fill(undefined),
  );
  const offered = viewHost(shell).embeddable();
  expect(offered.map(({ id }) => id)).toEqual(['today', 'calendar', 'week', 'tasks', 'habits', 'notes']);
  expect(layoutColumns(view).length).toBeGreaterThan(0);
});
