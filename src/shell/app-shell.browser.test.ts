import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import '#foundation/theme.css';
import { LocalNotices, localNotices } from '#device/notices.ts';
import { Signal } from '#foundation/signals.ts';
import { buildElement, makeDiv } from '#foundation/ui/element.ts';
import { standingDiv } from '#foundation/ui/parts.ts';
import { drawNow } from '#foundation/ui/redraw.ts';
import { openWindow } from '#foundation/ui/windows.ts';
import { pressKey } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import type { PlanSettings } from '#plan/document/settings-types.ts';
import '#tasks/bulk-bar.ts';
import { startShell } from '#kit/started-shell.ts';
import { pickedTaskCount, toggleTaskPicked } from '#tasks/row/task-selection.ts';
import type { AppShell } from './app-shell.ts';
import { registerOpeners } from './openers.ts';
import { registerPagePieces, registerPages } from './page-builders.ts';

const pressed = new Signal(0);
const newItems = vi.fn();
registerOpeners({ openNew: newItems });
const draw = (name: string, query: string) =>
  makeDiv(
    'view',
    buildElement('h1', null, `${name} ${query}`),
    buildElement('input', { 'aria-label': 'First' }),
    standingDiv('rows'),
    standingDiv('acts', undefined, (acts) =>
      acts.append(buildElement('button', { onClick: () => (pressed.value += 1) }, 'Mark done')),
    ),
    pressed.value ? '' : null,
    makeDiv('tall'),
  );
registerPages({ shared: ({ page: name, query }) => draw(name, query) });
registerPagePieces({ renderDashboard: (_store, _layout, host) => draw(host.page.view, host.page.query) });

function start(hash: string, settings: Partial<PlanSettings> = {}, demo = true): AppShell {
  return startShell(hash, makeStore({ settings }), { demo });
}

const heading = () => document.querySelector('h1')?.textContent;

beforeEach(async () => {
  // The shells of earlier tests still get an event for their last move.
  await new Promise((done) => setTimeout(done, 50));
  localStorage.clear();
  sessionStorage.clear();
  document.body.replaceChildren();
  newItems.mockClear();
  onTestFinished(() => document.querySelector('#app')?.remove());
});

test('a redraw keeps the scroll position and the focus, and a new page starts at its top and names the browser tab', async () => {
  await page.viewport(1200, 400);
  const shell = start('week');
  const style = buildElement('style', null, '.rows { height: 600px } .tall { height: 3000px }');
  document.body.append(style);
  shell.main.scrollTop = 500;
  await userEvent.click(page.getByRole('button', { name: 'Mark done' }));
  expect(shell.main.scrollTop).toBe(500);
  await expect.poll(() => document.activeElement?.textContent).toBe('Mark done');
  shell.go('notes');
  expect([heading(), shell.main.scrollTop, document.title]).toEqual(['notes ', 0, 'All notes · Orvane']);
  expect(document.activeElement).toBe(shell.main);
  await expect.poll(() => document.querySelector('.spoken')?.textContent).toBe('All notes');
});

test("leaving the page is confirmed first while the device can't save anything", () => {
  const { store } = start('week');
  const isAsked = () => !dispatchEvent(new Event('beforeunload', { cancelable: true }));
  expect(isAsked()).toBe(false);
  store.saveError = 'No room left';
  vi.spyOn(store, 'flushSync').mockReturnValue();
  expect(isAsked()).toBe(true);
});

test('leaving a field causes a single redraw, which includes the change to the field', () => {
  const shell = start('week');
  const field = document.querySelector('input');
  field?.focus();
  const draw = vi.spyOn(shell, 'allowed');
  field?.addEventListener('blur', () => {
    shell.query = 'changed';
    expect(draw).not.toHaveBeenCalled();
  });
  shell.query = 'other';
  drawNow();
  expect(heading()).toBe('week changed');
});

test('Escape clears the selection of tasks, unless it closes a window', async () => {
  const { id: task } = start('week').store.addTask('Milk');
  drawNow();
  document.querySelector('.tall')?.append(buildElement('p', { dataset: { task } }));
  toggleTaskPicked(task);
  const { close } = openWindow({ box: makeDiv('') });
  await userEvent.keyboard('{Escape}');
  expect(pickedTaskCount()).toBe(1);
  close();
  await userEvent.keyboard('{Escape}');
  expect(pickedTaskCount()).toBe(0);
});

test('letters are shortcuts at once, except while a window is open or right after the last key in a text field', async () => {
  const shell = start('week');
  await userEvent.keyboard('tn');
  expect([newItems.mock.lastCall?.[1], shell.current]).toMatchObject([{ kind: 'task' }, 'notes']);
  const { close } = openWindow({ box: makeDiv('') });
  await userEvent.keyboard('d');
  expect(shell.current).toBe('notes');
  close();

  // In one go, because a slow machine may need two seconds between the real keys.
  const goneOn = (lastKey: string, goOn = () => {}) => {
    shell.go('notes');
    drawNow();
    document.querySelector('input')?.focus();
    for (const key of ['m', 'i', 'l', lastKey]) pressKey(key);
    document.querySelector('input')?.blur();
    goOn();
    pressKey('d');
    return shell.current;
  };
  expect(goneOn('k')).toBe('notes');
  for (const key of ['Enter', 'Escape']) expect(goneOn(key)).toBe('today');
  expect(goneOn('k', () => window.dispatchEvent(new PointerEvent('pointerdown')))).toBe('today');
  expect(goneOn('k')).toBe('notes');
  await new Promise((done) => setTimeout(done, 2_000));
  await userEvent.keyboard('d');
  expect(shell.current).toBe('today');
});

test('Ctrl+Z undoes the last step of the plan while a card or menu over the page has the focus', async () => {
  const { store } = start('week');
  store.batch('Added a task', () => store.addTask('Milk'));
  const box = buildElement('section', { tabIndex: -1 });
  openWindow({ box });
  expect(document.activeElement).toBe(box);
  await userEvent.keyboard('{Control>}z{/Control}');
  expect(store.data.tasks.filter(({ title }) => title === 'Milk')).toEqual([]);
});

test('in a name that can’t be written in, Ctrl+Z undoes the last step of the plan, and letters do nothing', async () => {
  const shell = start('week');
  const { store } = shell;
  store.batch('Added a task', () => store.addTask('Milk'));
  const name = buildElement('input', { readOnly: true, value: 'Doing' });
  document.body.append(name);
  name.focus();
  await userEvent.keyboard('d{Control>}z{/Control}');
  expect(store.data.tasks.filter(({ title }) => title === 'Milk')).toEqual([]);
  expect(shell.current).toBe('week');
});

test('the rail keeps the focus after opening a page, until a second press, a shortcut or its menu moves it to the page', async () => {
  await page.viewport(1200, 800);
  const shell = start('week');
  const notes = page.getByRole('button', { name: 'Notes' }).first();
  const goByRail = async () => {
    notes.element().focus();
    await userEvent.keyboard('{Enter}');
  };
  await goByRail();
  expect([shell.current, document.activeElement?.textContent]).toEqual(['notes', 'Notes']);
  await userEvent.keyboard('{Enter}');
  expect(document.activeElement).toBe(shell.main);

  await goByRail();
  notes.element().focus();
  await userEvent.keyboard('d');
  await expect.poll(() => document.activeElement).toBe(shell.main);

  const menuItem = buildElement('button', {
    onClick: () => {
      menuItem.remove();
      notes.element().focus();
      shell.go('week');
    },
  });
  document.body.append(menuItem);
  menuItem.focus();
  await userEvent.keyboard('{Enter}');
  await expect.poll(() => document.activeElement).toBe(shell.main);
});

test('a gate hides the page and everything above it, and disables the shortcuts', async () => {
  const shell = start('week', {}, false);
  expect([heading(), document.querySelector('.main')]).toEqual(['Sign in', null]);
  document.querySelector('input')?.blur();
  await userEvent.keyboard('t');
  expect(newItems).not.toHaveBeenCalled();
  expect(document.querySelector('.capture-fab')).toBeNull();
  expect(shell.current).toBe('week');
});

test('on a phone, the + in the corner covers no tab', async () => {
  await page.viewport(390, 800);
  start('week', { addButton: 'corner' });
  const edgeOf = (selector: string) => document.querySelector(selector)?.getBoundingClientRect();
  const bar = edgeOf('.is-phonebar')?.top;
  expect(bar).toBeGreaterThan(700);
  expect(edgeOf('.capture-fab')?.bottom).toBeLessThan(bar ?? 0);
});

test("a long title that the bar of a phone repeats doesn't make the page wider", async () => {
  await page.viewport(390, 800);
  const title = buildElement('h1', { class: 'page-title' }, `All pillars${'pillars'.repeat(20)}`);
  registerPages({ pillars: () => makeDiv('view', title) });
  start('pillars');
  expect([title.className, document.documentElement.scrollWidth]).toEqual(['page-title is-dup-title', 390]);
});

test("a warning appears as soon as the device can't save, and disappears when it can again", async () => {
  const { store } = start('week');
  const save = vi.spyOn(store.repo, 'save').mockRejectedValue(new Error('The disk is full.'));
  store.addTask('Milk');
  const warning = page.getByText('The disk is full.');
  await expect.element(warning).toBeVisible();
  save.mockRestore();
  store.addTask('Bread');
  await expect.element(warning).not.toBeInTheDocument();
});

test("the next person who signs in doesn't see notices of the previous one", () => {
  const shell = start('week');
  const text = '“Secret” is in Google Tasks twice.';
  localNotices.add({
    id: 'copies',
    type: 'gtask-copies',
    text,
    link: null,
    createdAt: '2026-03-04T10:00:00.000Z',
  });
  localNotices.setGoogleSeen(true);
  shell.startOver();
  for (const notices of [localNotices, new LocalNotices()])
    expect(notices).toMatchObject({ items: [], googleSeen: false });
});
