import '#foundation/theme.css';
import { beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { drawNow } from '#foundation/ui/redraw.ts';
import { wholeCardOpener } from '#foundation/ui/whole-card.ts';
import { openFrame, rowNames } from '#kit/frame.ts';
import { makeGoal, makeList, makePillar, makeTask } from '#kit/plans.ts';
import { button, field, holdAnimations, press, pressKey, write } from '#kit/screen.ts';
import type { Dashboard } from '#plan/document/layout-types.ts';
import { setCurrentSpace } from '#plan/lists/current-space.ts';
import { registerOpeners } from '#shell/openers.ts';

beforeEach(() => page.viewport(1100, 900));

const section = (name: string) => document.querySelector(`section[aria-label="${name}"]`) ?? document.body;

async function drag(name: string, onto: string, down: number): Promise<void> {
  const target = button(onto);
  const { height } = target.getBoundingClientRect();
  await userEvent.dragAndDrop(button(name), target, { targetPosition: { x: 60, y: height * down } });
}

const view = (name: string, order: number, folderId: string | null = null): Dashboard => ({
  id: `d-${name}`,
  name,
  order,
  folderId,
  rows: [],
});

test('pages and links can be reordered within their section, whatever is between them', async () => {
  const { shell, store } = openFrame({ lists: [makeList('Garden')] });
  store.addShortcut('list', 'l-garden', { label: 'First' });
  store.addShortcut('link', 'https://example.com/');
  drawNow();
  await drag('The week', 'Today', 0.2);
  expect(rowNames(section('Views')).slice(0, 2)).toEqual(['The week', 'Today']);
  await drag('example.com', 'First', 0.2);
  expect(rowNames(section('Links'))).toEqual(['example.com', 'First']);
  expect(rowNames(section('Views')).slice(0, 2)).toEqual(['The week', 'Today']);
  for (let moves = 2; moves > 0; moves--) store.undo();
  drawNow();
  expect(rowNames(section('Links'))).toEqual(['First', 'example.com']);
  expect(rowNames(section('Views'))[0]).toBe('Today');

  // The planning pages are in groups, and one of them is shown as four tabs.
  shell.go('vision');
  await drag('Balance', 'Home', 0.2);
  expect(rowNames(section('Plan'))).toEqual([
    'Balance',
    'Home',
    'Plan today',
    'Plan tomorrow',
    'Plan the week',
    'Plan the month',
  ]);
});

test('a view that was deleted in the sidebar can be brought back', () => {
  const { store } = openFrame({ dashboards: [view('Money', 0)] });
  press('Delete Money');
  press('Delete');
  expect(store.data.dashboards).toEqual([]);
  press('Undo');
  expect(store.data.dashboards).toMatchObject([{ name: 'Money' }]);
});

test('the row of All tasks shows how many tasks need a decision', () => {
  const waiting = { person: 'Ann', since: '2020-01-01', nudgeOn: null, ghostAfterDays: 14 };
  const { store, shell } = openFrame({
    lists: [makeList('Inbox', { isInbox: true }), makeList('Garden')],
    tasks: [
      makeTask('Sort'),
      makeTask('Dig', { listId: 'l-garden' }),
      makeTask('Reply', { listId: 'l-garden', kind: 'waiting', waiting }),
    ],
  });
  const count = () => shell.sidebar.querySelector('.nav-count')?.textContent;
  expect(count()).toBe('2');
  for (const { id } of store.data.tasks) store.deleteTask(id);
  drawNow();
  expect(count()).toBeUndefined();
});

test('the check-ins are listed beside the conversation with the Assistant while they are turned on', async () => {
  const { store, shell } = openFrame({ goals: [makeGoal('Run')] }, 'chat');
  const listed = () => [...rowNames(shell.sidebar), shell.sidebar.querySelector('.side-note')?.textContent];
  store.addCheckIn('goal', 'g-run', 'morning');
  await expect.poll(listed).toEqual(['Off']);
  store.setCheckInPrefs({ enabled: true });
  drawNow();
  expect(listed()).toEqual(['Run', undefined]);
});

test('each section is folded separately, and opens if it has a form to fill in', () => {
  openFrame();
  press('Fold Views away');
  press('Fold Links away');
  expect(rowNames(section('Views'))).toEqual([]);
  press('New link');
  expect(field('Web address')).toBeTruthy();
  press('Show Views');
  expect(rowNames(section('Views'))).toContain('Today');
});

test('a view is dropped into the folder and at the position of the gap', async () => {
  const { shell } = openFrame({
    viewFolders: [{ id: 'vf', name: 'Work', order: 0, open: true }],
    dashboards: [view('One', 0), view('Two', 1, 'vf'), view('Three', 2), view('Four', 3, 'gone')],
  });
  const own = () => rowNames(section('Views')).slice(-5);
  expect(own()).toEqual(['Work', 'Two', 'One', 'Three', 'Four']);
  await drag('Four', 'Two', 0.2);
  expect(own()).toEqual(['Work', 'Four', 'Two', 'One', 'Three']);
  await drag('Two', 'Three', 0.8);
  expect(own()).toEqual(['Work', 'Four', 'One', 'Three', 'Two']);
  shell.store.undo();
  drawNow();
  expect(own()).toEqual(['Work', 'Four', 'Two', 'One', 'Three']);
  await drag('One', 'Work', 0.5);
  expect(own()).toEqual(['Work', 'One', 'Four', 'Two', 'Three']);
  expect(shell.store.data.dashboards.find(({ name }) => name === 'One')?.folderId).toBe('vf');
  shell.store.undo();
  drawNow();
  expect(own()).toEqual(['Work', 'Four', 'Two', 'One', 'Three']);
});

test('a notebook can be moved past those of other spaces', async () => {
  const pad = (name: string, order: number, spaceId?: string) => ({
    id: name,
    name,
    order,
    sections: [],
    createdAt: '',
    ...(spaceId && { spaceId }),
  });
  const { shell, store } = openFrame({
    spaces: [{ id: 'sp', name: 'Work', hue: 0, order: 0, createdAt: '' }],
    notepads: [pad('A', 0), pad('X', 1, 'sp'), pad('B', 2), pad('Y', 3, 'sp'), pad('C', 4)],
  });
  setCurrentSpace(store.data, 'personal');
  shell.go('notes');
  const shown = () => rowNames(shell.sidebar);
  // What was typed on the page is stored when the drag begins, and the sidebar is only drawn again after it.
  const field = document.body.appendChild(document.createElement('input'));
  field.addEventListener('blur', () => store.addSection('C', 'Soups'), { once: true });
  field.focus();
  await drag('A', 'B', 0.8);
  field.remove();
  await expect.poll(shown).toEqual(['All notes', 'B', 'A', 'C', 'New notebook']);
  await drag('C', 'B', 0.2);
  await expect.poll(shown).toEqual(['All notes', 'C', 'B', 'A', 'New notebook']);

  press('New notebook');
  write('Notebook name', 'Diary');
  pressKey('Escape');
  expect(store.data.notepads).toHaveLength(5);
  setCurrentSpace(store.data, 'all');

  press('New notebook');
  write('Notebook name', 'Diary');
  pressKey('Enter');
  await expect.poll(() => document.activeElement?.textContent).toBe('Diary');
});

test('a name field stays during changes from elsewhere, even before anything is typed', async () => {
  const { shell, store } = openFrame({}, 'notes');
  press('New notebook');
  await expect.poll(() => document.activeElement?.ariaLabel).toBe('Notebook name');
  store.addNotepad('Of another device');
  drawNow();
  expect(document.activeElement).toBe(field('Notebook name'));
  pressKey('Escape');
  expect(rowNames(shell.sidebar)).toEqual(['All notes', 'Of another device', 'New notebook']);
});

test.each(['All notes', 'Recipes', 'Card', 'Beside'])(
  'pressing “%s” while a new notebook is named creates it, and does what was pressed',
  async (pressed) => {
    const { shell, store } = openFrame({}, 'notes');
    const recipes = store.addNotepad('Recipes');
    drawNow();
    const beside = document.body.appendChild(document.createElement('p'));
    beside.textContent = 'Beside';
    if (pressed === 'Card') wholeCardOpener(beside, () => shell.go('notes', 'card'));
    press('New notebook');
    write('Notebook name', 'Travel');
    await userEvent.click(['Beside', 'Card'].includes(pressed) ? beside : button(pressed));
    beside.remove();
    const travel = store.data.notepads.find(({ name }) => name === 'Travel');
    const opened =
      { 'All notes': '', Recipes: `nb:${recipes.id}`, Card: 'card' }[pressed] ?? `nb:${travel?.id}`;
    await expect.poll(() => shell.query).toBe(opened);
    expect(rowNames(shell.sidebar)).toContain('Travel');
  },
);

test('at most twelve records are listed below a page, and the others on the page itself', () => {
  const goals = Array.from({ length: 15 }, (_, index) => makeGoal(`Goal ${index + 1}`));
  const { shell } = openFrame({ goals, pillars: [makePillar('Health', { glyph: '' })] }, 'goals');
  press('Show the 15 under here');
  expect(rowNames(section('Vision')).slice(-2)).toEqual(['Goal 12', 'and 3 more…']);
  expect(rowNames(section('Pillars'))).toEqual(['All pillars', 'Health']);
  press('Health');
  const here = () => shell.sidebar.querySelector('[aria-current=page]')?.textContent;
  expect(here()).toBe('Health');
  press('and 3 more…');
  expect(here()).toBe('Goals');
});

test('a new link is typed in the sidebar or in a sheet, and the text survives a redraw', async () => {
  registerOpeners({ openNew: (_store, { openLinks }) => openLinks?.() });
  const { shell, store } = openFrame();
  press('Create');
  write('Web address', 'example.com');
  store.addShortcut('view', 'balance');
  drawNow();
  press('Add link');
  expect(rowNames(section('Links'))).toEqual(['Balance', 'example.com']);

  // The sidebar for notes has no links.
  shell.go('notes');
  press('Create');
  write('Web address', 'example.org');
  press('Add link');
  expect(store.data.shortcuts.map(({ targetId }) => targetId)).toEqual([
    'balance',
    'https://example.com/',
    'https://example.org/',
  ]);
  expect(document.querySelector('[role=dialog]')).toBeNull();
});

test('the panel for a new link returns the focus to the element that opened it', async () => {
  const { store } = openFrame();
  const opener = () => button('New link');
  for (const typed of ['', 'example.com']) {
    opener()?.focus();
    press('New link');
    await expect.poll(() => document.activeElement?.ariaLabel).toBe('What the link points at');
    write('Web address', typed);
    pressKey(typed ? 'Enter' : 'Escape');
    await expect.poll(() => document.activeElement).toBe(opener());
  }
  expect(store.data.shortcuts).toHaveLength(1);
});

test('a press on the end of a link opens it, although its buttons are about to come there', async () => {
  holdAnimations();
  const { shell, store } = openFrame();
  store.addShortcut('view', 'balance');
  drawNow();
  const link = section('Links').querySelector('.nav-row') ?? document.body;
  const { width } = link.getBoundingClientRect();
  await userEvent.click(link, { position: { x: width - 14, y: 12 }, force: true, delay: 60 });
  expect([shell.current, store.data.shortcuts.length]).toEqual(['balance', 1]);
});

test('a press on the end of a link opens it, although its buttons come there before the release', async () => {
  const { shell, store } = openFrame();
  store.addShortcut('view', 'balance');
  drawNow();
  const link = section('Links').querySelector('.nav-row') ?? document.body;
  const { width } = link.getBoundingClientRect();
  await userEvent.click(link, { position: { x: width - 14, y: 12 }, force: true, delay: 600 });
  expect([shell.current, store.data.shortcuts.length]).toEqual(['balance', 1]);
});

test('a link has the name of its target until it gets its own, and remains if the target is deleted', () => {
  const { shell, store } = openFrame({ lists: [makeList('Garden')] });
  store.addShortcut('list', 'l-garden');
  store.addShortcut('link', 'https://example.com/');
  store.addShortcut('view', 'balance');
  drawNow();
  const links = () => rowNames(section('Links'));
  expect(links()).toEqual(['Garden', 'example.com', 'Balance']);

  press('Edit Garden');
  press('Save');
  store.renameList('l-garden', 'Balcony');
  drawNow();
  expect(links()[0]).toBe('Balcony');

  press('Edit example.com');
  write('Link address', 'nothing');
  press('Save');
  expect(document.querySelector('[role=alert]')?.textContent).toBe('That doesn’t look like a web address.');
  write('Link address', 'example.org');
  write('Link name', 'Wiki');
  pressKey('Enter');
  expect([links()[1], store.data.shortcuts[1]?.targetId]).toEqual(['Wiki', 'https://example.org/']);

  store.data.lists = [];
  store.commit();
  drawNow();
  press('Missing');
  expect(shell.current).toBe('today');
  press('Remove the link Missing');
  expect(links()).toEqual(['Wiki', 'Balance']);
  press('Remove the link Wiki');
  press('Undo');
  expect(links()).toEqual(['Wiki', 'Balance']);
});

test.each([
  ['New link', 'Add link'],
  ['Edit Wiki', 'Save'],
])('“%s” at the foot of the sidebar shows all of its panel', async (open, last) => {
  const { shell, store } = openFrame();
  store.addShortcut('link', 'https://example.com/', { label: 'Wiki' });
  drawNow();
  const { sidebar } = shell;
  Object.assign(sidebar.style, { height: '200px', overflow: 'auto' });
  sidebar.scrollTop = sidebar.scrollHeight;
  press(open);
  const bottom = (element: Element) => element.getBoundingClientRect().bottom;
  await expect.poll(() => bottom(sidebar) - bottom(button(last))).toBeGreaterThanOrEqual(0);
});
