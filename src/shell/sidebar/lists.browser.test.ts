import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import '#foundation/ui/double-click.ts';
import { makeDraggable } from '#foundation/ui/drag.ts';
import { drawNow } from '#foundation/ui/redraw.ts';
import { drag as dragElement } from '#kit/drag.ts';
import { openFrame, rowNames } from '#kit/frame.ts';
import { makeGoal, makeList, makeTask } from '#kit/plans.ts';
import { button, press, pressKey, toastText, write } from '#kit/screen.ts';
import { setCurrentSpace } from '#plan/lists/current-space.ts';
import type { ShellCore } from '#shell/shell-core.ts';
import { takeNewPageMark } from '#shell/shell-state.ts';
import { leaveFieldWithPage } from '#shell/typing.ts';

beforeEach(() => page.viewport(1100, 900));

const folder = (name: string, fields = {}) => ({ id: `bf-${name}`, name, order: 0, open: true, ...fields });
const lists = (shell: ShellCore) => rowNames(shell.sidebar.querySelector('.side-lists') ?? document);

/** Drags the row of a list or folder onto another row. `down` is the height within that row, from 0 to 1. */
async function drag(name: string, onto: string, down: number): Promise<void> {
  const target = button(onto).closest<HTMLElement>('.nav-row') ?? button(onto);
  const { height } = target.getBoundingClientRect();
  await userEvent.dragAndDrop(button(name), target, { targetPosition: { x: 60, y: height * down } });
}

test.each([
  ['Garden', 'Bills', 0.2, ['Clients', 'Acme', 'Garden', 'Bills', 'Cars']],
  ['Bills', 'Cars', 0.8, ['Clients', 'Acme', 'Cars', 'Bills', 'Garden']],
  ['Bills', 'Acme', 0.8, ['Clients', 'Acme', 'Bills', 'Cars', 'Garden']],
  ['Bills', 'Clients', 0.5, ['Clients', 'Acme', 'Bills', 'Cars', 'Garden']],
  // Above the first folder, the list is placed before it instead of into it.
  ['Garden', 'Clients', 0.1, ['Garden', 'Clients', 'Acme', 'Bills', 'Cars']],
  // A folder can't be moved into itself.
  ['Clients', 'Acme', 0.8, ['Clients', 'Acme', 'Bills', 'Cars', 'Garden']],
])('%s dropped on %s, %d of the way down, lands where the mark was', async (name, onto, down, after) => {
  const { shell } = openFrame({
    boardFolders: [folder('Clients')],
    lists: [
      makeList('Acme', { folderId: 'bf-Clients' }),
      ...['Bills', 'Cars', 'Garden'].map((each, order) => makeList(each, { order })),
    ],
  });
  expect(lists(shell)).toEqual(['Clients', 'Acme', 'Bills', 'Cars', 'Garden']);
  await drag(name, onto, down);
  expect(lists(shell)).toEqual(after);
});

test('a list stays in its folder when the folder is closed, and keys move it like dragging', async () => {
  const { shell, store } = openFrame({
    boardFolders: [folder('Clients')],
    lists: ['Acme', 'Bills', 'Cars'].map((each, order) => makeList(each, { order })),
  });
  store.placeInSidebar('list', 'l-acme', 'bf-Clients', [], 0);
  press('Fold Clients');
  expect(lists(shell)).toEqual(['Clients', 'Bills', 'Cars']);
  button('Cars').focus();
  pressKey('ArrowUp', { altKey: true });
  expect(lists(shell)).toEqual(['Clients', 'Cars', 'Bills']);
  await expect.poll(() => document.activeElement).toBe(button('Cars'));
  press('Unfold Clients');
  expect(lists(shell)).toEqual(['Clients', 'Acme', 'Cars', 'Bills']);
});

test('in a long sidebar, lists far below are drawn when the person scrolls there, without any jump', async () => {
  const names = Array.from({ length: 200 }, (_, at) => `List ${at}`);
  const { shell } = openFrame({ lists: names.map((name, order) => makeList(name, { order })) });
  expect(lists(shell)).toEqual(names.slice(0, lists(shell).length));
  expect(lists(shell).length).toBeLessThan(names.length);
  const { scrollHeight } = shell.sidebar;
  shell.sidebar.querySelector('.side-stretch:last-child')?.scrollIntoView();
  await expect.poll(() => lists(shell).at(-1)).toBe('List 199');
  expect(shell.sidebar.scrollHeight).toBe(scrollHeight);
  button('List 199').focus();
  pressKey('ArrowUp', { altKey: true });
  expect(lists(shell).slice(-2)).toEqual(['List 199', 'List 198']);
});

test('a double click renames a list, and an empty name, the same name or Escape changes nothing', async () => {
  const { shell, store } = openFrame({ lists: [makeList('Garden')] });
  const changes: unknown[] = [];
  store.subscribe(() => changes.push(1));
  const row = () => button(store.data.lists[0]?.name ?? '').closest('[data-record]');
  const rename = async (text: string, key: string) => {
    await userEvent.dblClick(button(store.data.lists[0]?.name ?? ''));
    await expect.poll(() => document.activeElement?.ariaLabel).toBe('List name');
    write('List name', text);
    pressKey(key);
  };
  await rename('Balcony', 'Escape');
  await rename('  ', 'Enter');
  await rename('Garden', 'Enter');
  expect([store.data.lists[0]?.name, changes]).toEqual(['Garden', []]);
  await rename(' Balcony ', 'Enter');
  expect(lists(shell)).toEqual(['Balcony']);
  await expect.poll(() => document.activeElement?.closest('[data-record]')).toBe(row());

  await userEvent.dblClick(button('Balcony'));
  await expect.poll(() => document.activeElement?.ariaLabel).toBe('List name');
  write('List name', 'Roof').blur();
  await expect.poll(() => lists(shell)).toEqual(['Roof']);
  expect(changes).toHaveLength(2);

  // Two taps, which the browsers of phones report as first clicks.
  for (const _ of [1, 2]) {
    button('Roof').dispatchEvent(new PointerEvent('pointerdown', { pointerType: 'touch' }));
    button('Roof').dispatchEvent(new MouseEvent('click', { detail: 1, bubbles: true }));
  }
  await expect.poll(() => document.activeElement?.ariaLabel).toBe('List name');
});

test('a task dropped on a list is moved there, and a toast says if it has lost its goal', () => {
  const { store } = openFrame({
    lists: [makeList('Home'), makeList('Work')],
    goals: [makeGoal('Learn')],
    tasks: [makeTask('Read', { listId: 'l-home' })],
  });
  const task = document.body.appendChild(makeDraggable(document.createElement('div'), 't-read', 'task'));
  dragElement(task, button('Work'));
  expect([store.data.tasks[0]?.listId, toastText()]).toEqual(['l-work', undefined]);
  store.undo();
  expect(store.data.tasks[0]?.listId).toBe('l-home');
  store.updateTask('t-read', { goalId: 'g-learn' });
  dragElement(task, button('Work'));
  expect(toastText()).toBe('Moved to Work. It no longer serves “Learn”.');
  task.remove();
});

test("the sidebar shows only lists that aren't hidden, and archived ones can be restored", () => {
  const { shell, store } = openFrame({
    settings: { boardShow: { 'l-never': 'hide', 'l-empty': 'auto', 'l-busy': 'auto' } },
    lists: [
      ...['Always', 'Never', 'Empty', 'Busy'].map((name, order) => makeList(name, { order })),
      makeList('Old', { order: 9, archivedAt: '2026-01-01T10:00:00.000Z' }),
    ],
    tasks: [makeTask('Read', { listId: 'l-busy' })],
  });
  expect(lists(shell)).toEqual(['Always', 'Busy']);
  expect(button('▸Archived').title).toBe('One list put away. Open it to bring it back.');
  press('▸Archived');
  press('Bring Old back to the sidebar');
  expect(lists(shell)).toEqual(['Always', 'Busy', 'Old']);
  expect(store.data.lists.at(-1)?.archivedAt).toBeUndefined();
});

test('a new folder opens on its page, where its name is typed next', () => {
  const { shell, store } = openFrame();
  press('New folder');
  expect(shell.query).toBe(store.boardFolders[0]?.id);
  expect(takeNewPageMark(shell.query)).toBe(true);
});

test('a space shows only folders with something of its own', () => {
  const { store, shell } = openFrame({
    spaces: [{ id: 'sp-uni', name: 'University', hue: 0, order: 0, createdAt: '' }],
    boardFolders: [folder('Café'), folder('Empty'), folder('Term')],
    lists: [
      makeList('Reading', { spaceId: 'sp-uni', folderId: 'bf-Term' }),
      makeList('Shifts', { folderId: 'bf-Café' }),
    ],
  });
  expect(lists(shell)).toEqual(['Café', 'Shifts', 'Empty', 'Term', 'Reading']);
  setCurrentSpace(store.data, 'sp-uni');
  onTestFinished(() => void setCurrentSpace(store.data, 'all'));
  drawNow();
  expect(lists(shell)).toEqual(['Term', 'Reading']);
});

test('a name is saved when the person looks into another tab, and they can go on with it afterwards', async () => {
  const { store } = openFrame({ boardFolders: [folder('Work')] });
  await userEvent.dblClick(button('Work'));
  await expect.poll(() => document.activeElement?.ariaLabel).toBe('Folder name');
  await userEvent.keyboard('Cli');
  const look = vi.spyOn(document, 'hidden', 'get').mockReturnValue(true);
  leaveFieldWithPage();
  await expect.poll(() => document.activeElement?.ariaLabel).toBe('Folder name');
  expect(store.boardFolders).toMatchObject([{ name: 'Cli' }]);
  look.mockRestore();
  document.dispatchEvent(new Event('visibilitychange'));
  await userEvent.keyboard('ents{Enter}');
  expect(store.boardFolders).toMatchObject([{ name: 'Clients' }]);
});
