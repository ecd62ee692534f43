import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { Signal } from '#foundation/signals.ts';
import { makeDraggable } from './drag.ts';
import { bindDropTarget } from './drop-targets.ts';
import { buildElement, makeButton, makeDiv, setChildren } from './element.ts';
import { textInput } from './fields.ts';
import { afterPointerUp } from './pointer-press.ts';
import { closeRowMenu, openRowMenu } from './row-menu.ts';
import { openSheet } from './sheet.ts';
import {
  closeSideWindow,
  isSideWindowOpen,
  openSideWindow,
  type SidePane,
  sidePaneMemory,
} from './side-window.ts';
import { inHorizontalScroller, makeSwipeable, swipeArmDistance } from './swipe.ts';
import { actionToast, autoDismissToast, showLightToast, undoToast } from './toasts.ts';
import { closeWindows } from './windows.ts';

afterEach(() => {
  vi.useRealTimers();
  closeSideWindow();
  closeRowMenu();
  sidePaneMemory.clear();
  setChildren(document.body);
});

const button = (name: string) =>
  [...document.querySelectorAll('button')].find((each) => each.textContent === name);
const keyDown = (key: string) =>
  (document.activeElement ?? document.body).dispatchEvent(
    new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }),
  );
const pointer = (type: string, target: Element | undefined = document.body) =>
  target.dispatchEvent(new PointerEvent(type, { bubbles: true, composed: true }));

test('a toast stays while the pointer is over it, and a moment longer', () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const toast = makeDiv('toast', makeButton('', null, 'Undo'));
  const done = vi.fn();
  document.body.append(toast);
  autoDismissToast(toast, done);
  vi.advanceTimersByTime(7_000);
  pointer('pointerenter', toast);
  vi.advanceTimersByTime(10_000);
  pointer('pointerleave', toast);
  vi.advanceTimersByTime(1_400);
  expect(toast.isConnected).toBe(true);
  // It also stays while it has the focus.
  button('Undo')?.focus();
  vi.advanceTimersByTime(10_000);
  expect(toast.isConnected).toBe(true);
  button('Undo')?.blur();
  vi.advanceTimersByTime(1_600);
  expect([toast.isConnected, done.mock.calls.length]).toEqual([false, 1]);
});

test("on a phone, a toast doesn't cover the buttons of a sheet, whichever was opened first", () => {
  const body = makeDiv('', buildElement('input', { style: { height: '300px' } }));
  const open = () => openSheet({ kind: 'a-sheet', head: buildElement('h2', null, 'Fields'), body });
  const overlaps = () => {
    const [toast, sheet] = ['.toast', '.key-sheet'].map((name) =>
      document.querySelector(name)?.getBoundingClientRect(),
    );
    return !toast || !sheet || toast.bottom > sheet.top;
  };
  open();
  showLightToast('Saved');
  expect(overlaps()).toBe(false);
  closeWindows();
  showLightToast('Saved');
  open();
  expect(overlaps()).toBe(false);
  closeWindows();
});

test("a toast doesn't expire while the page is frozen, because nobody can press it then", async () => {
  const toast = makeDiv('toast');
  document.body.append(toast);
  autoDismissToast(toast, undefined, 400);
  for (const until = performance.now() + 600; performance.now() < until; );
  await new Promise((done) => setTimeout(done));
  expect(toast.isConnected).toBe(true);
  await expect.poll(() => toast.isConnected).toBe(false);
});

test("a new toast replaces the old one, whose callback then isn't called any more", () => {
  vi.useFakeTimers();
  const done = vi.fn();
  const first = makeDiv('toast');
  document.body.append(first);
  autoDismissToast(first, done);
  showLightToast('Copied', 2_400, 'is-small');
  expect([...document.querySelectorAll('.toast')].map((toast) => toast.className)).toEqual([
    'toast toast-light is-small',
  ]);
  vi.advanceTimersByTime(9_000);
  expect([done.mock.calls.length, document.querySelector('.toast')]).toEqual([0, null]);
});

test('an undo toast undoes the step that it mentions, not a later one', () => {
  const steps = [{ label: 'Moved' }, { label: 'Deleted' }] as never[];
  const undone: unknown[] = [];
  const store = { lastUndo: steps[0], undoThis: (step: unknown) => void undone.push(step) };
  const after = vi.fn();
  undoToast(store, 'Moved', after);
  store.lastUndo = steps[1];
  button('Undo')?.click();
  expect([undone, after.mock.calls.length, document.querySelector('.toast')]).toEqual([[steps[0]], 0, null]);
  undoToast({ ...store, undoThis: () => '' }, 'Deleted', after);
  button('Undo')?.click();
  expect(after).toHaveBeenCalledOnce();
  actionToast('Done', 'Show', after);
  button('Show')?.click();
  expect(after).toHaveBeenCalledTimes(2);
});

test('after using a toast by keyboard, the focus returns to where it was', async () => {
  const row = makeButton('', null, 'Row');
  document.body.append(row);
  row.focus();
  undoToast({ lastUndo: undefined, undoThis: () => 'Moved' }, 'Moved');
  button('Undo')?.focus();
  await userEvent.keyboard('{Enter}');
  expect(document.activeElement).toBe(row);
});

test('a redraw that would remove a pressed button waits until the press has ended', async () => {
  const action = vi.fn();
  pointer('pointerdown');
  afterPointerUp(action);
  afterPointerUp(action);
  pointer('pointerup');
  expect(action).not.toHaveBeenCalled();
  await vi.waitFor(() => expect(action).toHaveBeenCalledOnce());
  afterPointerUp(action);
  expect(action).toHaveBeenCalledTimes(2);

  // The browser's own menu has consumed the release.
  const menu = document.createElement('select');
  document.body.append(menu);
  pointer('pointerdown', menu);
  afterPointerUp(action);
  menu.dispatchEvent(new Event('change', { bubbles: true }));
  await vi.waitFor(() => expect(action).toHaveBeenCalledTimes(3));
});

test('a redraw that would remove a dragged element waits until the drop', async () => {
  const row = makeDraggable(makeDiv('', 'Row'), 'a');
  const list = makeDiv('', 'List');
  document.body.append(row, list);
  const seen: string[] = [];
  const redraw = () => seen.push('drawn anew');
  list.addEventListener('dragover', () => afterPointerUp(redraw));
  bindDropTarget(list, { kind: 'task', drop: ({ id }) => seen.push(`dropped ${id}`) });
  await userEvent.dragAndDrop(row, list);
  await vi.waitFor(() => expect(seen).toEqual(['dropped a', 'drawn anew']));
  afterPointerUp(redraw);
  expect(seen).toHaveLength(3);
});

const pane = (id: string, more: Partial<SidePane> = {}): SidePane => ({
  id,
  label: id,
  body: [makeDiv('', `in ${id}`)],
  ...more,
});
const dialog = () => document.querySelector<HTMLElement>('[role="dialog"]');

test('a side window shows the panes that have content, the dangerous one last, and remembers the chosen one', () => {
  const draw = vi.fn(() => ({
    name: 'Home',
    kind: 'List',
    panes: [
      pane('Delete', { danger: true }),
      pane('Empty', { body: [null] }),
      pane('General'),
      pane('Sharing'),
    ],
  }));
  openSideWindow({ key: 'a', draw });
  openSideWindow({ key: 'a', draw });
  expect(draw).toHaveBeenCalledOnce();
  expect(dialog()?.ariaLabel).toBe('Home Settings');
  const tabs = () => [...document.querySelectorAll('.sw-side button')].map((tab) => tab.textContent);
  expect([tabs(), dialog()?.querySelector('.sw-rows')?.textContent]).toEqual([
    ['General', 'Sharing', 'Delete'],
    'in General',
  ]);
  button('Sharing')?.click();
  expect(dialog()?.querySelector('.sw-rows')?.textContent).toBe('in Sharing');
  openSideWindow({ key: 'b', draw: () => ({ name: 'Work', item: true, panes: [pane('x', { body: [] })] }) });
  expect([document.querySelectorAll('[role="dialog"]').length, dialog()?.ariaLabel]).toEqual([1, 'Work']);
  expect(document.querySelector('.sw-tab')).toBeNull();
  openSideWindow({ key: 'a', draw });
  expect(dialog()?.querySelector('.sw-rows')?.textContent).toBe('in Sharing');
});

test('Escape first leaves the field, which saves it, and then closes the side window', async () => {
  const opener = makeButton('', null, 'Gear');
  document.body.append(opener);
  opener.focus();
  const onSave = vi.fn();
  const field = textInput('Name');
  field.addEventListener('change', () => onSave(field.value));
  openSideWindow({
    key: 'a',
    draw: () => ({ name: 'Home', panes: [pane('g', { body: [field] })] }),
  });
  field.focus();
  openSheet({ kind: 'ask-back', head: 'Sure?', body: null });
  keyDown('Escape');
  expect([document.activeElement, isSideWindowOpen('a')]).toEqual([field, true]);
  await userEvent.keyboard('x');
  keyDown('Escape');
  expect([onSave.mock.calls, isSideWindowOpen('a')]).toEqual([[['x']], true]);
  keyDown('Escape');
  expect([isSideWindowOpen(), document.activeElement]).toEqual([false, opener]);
  expect(document.body.classList.contains('sw-open')).toBe(false);
});

test("a press outside closes the side window, but a drag that ends outside doesn't", () => {
  openSideWindow({ key: 'a', draw: () => ({ name: 'Home', panes: [pane('g')] }) });
  const scrim = dialog()?.parentElement ?? undefined;
  pointer('pointerdown', dialog() ?? undefined);
  pointer('pointerup', scrim);
  scrim?.click();
  expect(isSideWindowOpen()).toBe(true);
  pointer('pointerdown', scrim);
  pointer('pointerup', scrim);
  scrim?.click();
  expect(isSideWindowOpen()).toBe(false);
});

test('a drag from outside a sheet keeps the focus in its field, and a press outside saves the field and closes the sheet', async () => {
  const saved: string[] = [];
  const field = textInput('Name');
  field.addEventListener('change', () => saved.push(field.value));
  openSheet({ kind: 'a-sheet', head: buildElement('h2', null, 'New'), body: field, focus: field });
  const backdrop = document.querySelector('.a-sheet') ?? document.body;
  const beside = { x: 5, y: 5 };
  await userEvent.keyboard('Coff');
  await userEvent.dragAndDrop(backdrop, backdrop.querySelector('h2') ?? backdrop, { sourcePosition: beside });
  await userEvent.keyboard('ee');
  expect([field.value, saved, field.isConnected]).toEqual(['Coffee', [], true]);
  await userEvent.click(backdrop, { position: beside });
  expect([saved, field.isConnected]).toEqual([['Coffee'], false]);
});

test('a press redraws what it has changed, after the edited field was saved, and the focus stays', async () => {
  const name = new Signal('Home');
  const isNew = new Signal(false);
  openSideWindow({
    key: 'a',
    draw: () => {
      const field = textInput('Name', name.value);
      field.addEventListener('change', () => {
        name.value = field.value;
      });
      field.addEventListener('keydown', ({ key }) => {
        if (key === 'F2') isNew.value = true;
      });
      return { name: `${isNew.value ? 'New ' : ''}${name.value}`, panes: [pane('g', { body: [field] })] };
    },
  });
  const title = () => dialog()?.querySelector('h2')?.textContent;
  dialog()?.querySelector('input')?.focus();
  await userEvent.keyboard('{End}s');
  expect(title()).toBe('Home Settings');
  await userEvent.keyboard('{F2}');
  expect(title()).toBe('New Homes Settings');
  await vi.waitFor(() => expect(document.activeElement).toBe(dialog()?.querySelector('input')));
});

test('a side window closes when its subject is gone, and before a pane leads to another place', () => {
  openSideWindow({ key: 'a', draw: () => null });
  expect(isSideWindowOpen()).toBe(false);
  const go = vi.fn(() => expect(isSideWindowOpen()).toBe(false));
  openSideWindow({ key: 'a', draw: () => ({ name: 'Home', panes: [pane('g'), pane('Board', { go })] }) });
  button('Board')?.click();
  expect(go).toHaveBeenCalledOnce();
});

test('a row menu stays within the window, can be used by arrow keys, and returns the focus', async () => {
  const anchor = makeButton('', null, 'More');
  Object.assign(anchor.style, { position: 'fixed', top: '40px', height: '20px', right: '0', width: '30px' });
  document.body.append(anchor);
  const run = vi.fn();
  const open = () =>
    openRowMenu({ anchor, items: ['One', 'Two'].map((label) => ({ label, run: () => run(label) })) });
  open();
  open();
  const menus = document.querySelectorAll<HTMLElement>('.row-menu');
  expect(menus).toHaveLength(1);
  const box = menus[0]?.getBoundingClientRect();
  expect([Math.round(box?.right ?? 0), menus[0]?.style.top]).toEqual([window.innerWidth - 12, '66px']);
  keyDown('ArrowUp');
  expect(document.activeElement?.textContent).toBe('Two');
  (document.activeElement as HTMLElement).click();
  expect([run.mock.calls, document.querySelector('.row-menu')]).toEqual([[['Two']], null]);
  open();
  keyDown('Escape');
  expect([document.querySelector('.row-menu'), document.activeElement]).toEqual([null, anchor]);
  open();
  await new Promise((done) => setTimeout(done));
  pointer('pointerdown');
  expect(document.querySelector('.row-menu')).toBeNull();
  pointer('pointerup');
});

test('a row menu closes when its button scrolls, but not when something else does', () => {
  const anchor = makeButton('', null, 'More');
  const scroller = makeDiv('', anchor);
  const elsewhere = makeDiv('');
  document.body.append(scroller, elsewhere);
  const isOpen = () => document.querySelector('.row-menu') !== null;
  const open = () => openRowMenu({ anchor, items: [{ label: 'One', run: () => {} }] });

  open();
  scroller.style.marginLeft = '30px';
  elsewhere.dispatchEvent(new Event('scroll'));
  expect(isOpen()).toBe(true);
  scroller.dispatchEvent(new Event('scroll'));
  expect(isOpen()).toBe(false);

  open();
  // The anchor is replaced by a redraw.
  anchor.remove();
  elsewhere.dispatchEvent(new Event('scroll'));
  expect(isOpen()).toBe(true);
});

const touch = (target: Element, type: string, x: number, y = 0) => {
  const at = new Touch({ identifier: 1, target, clientX: x, clientY: y });
  const event = new TouchEvent(type, {
    touches: type === 'touchend' ? [] : [at],
    bubbles: true,
    cancelable: true,
  });
  target.dispatchEvent(event);
  return event.defaultPrevented;
};

test('a long swipe runs its action, but a shorter one, scrolling, and a side without an action do nothing', async () => {
  const run = vi.fn();
  const row = makeSwipeable(makeDiv('', 'Call Mira'), { right: { label: 'Mark done', tone: 'go', run } });
  row.style.width = '300px';
  document.body.append(row);
  const swipe = (x: number, y = 0) => {
    touch(row, 'touchstart', 0);
    const held = touch(row, 'touchmove', x, y);
    const moved = row.style.transform;
    touch(row, 'touchend', x, y);
    return [held, moved];
  };
  expect(swipe(9, 30)).toEqual([false, '']);
  expect(swipe(-120)).toEqual([false, '']);
  expect(swipe(95)).toEqual([true, 'translateX(95px)']);
  expect([row.style.transform, row.textContent]).toEqual(['', 'Call Mira']);
  await new Promise((done) => setTimeout(done, 200));
  expect(run).not.toHaveBeenCalled();
  swipe(96);
  await vi.waitFor(() => expect(run).toHaveBeenCalledOnce());
});

test('a swipe must cover a third of the row, within limits, and is ignored inside elements that scroll sideways', () => {
  const row = makeDiv('', 'Call Mira');
  const box = makeDiv('', row);
  document.body.append(box);
  for (const [width, distance] of [
    [150, 56],
    [240, 80],
    [400, 96],
  ]) {
    row.style.width = `${width}px`;
    expect(swipeArmDistance(row)).toBe(distance);
  }
  expect(inHorizontalScroller(row)).toBe(false);
  Object.assign(box.style, { width: '100px', overflowX: 'auto' });
  expect(inHorizontalScroller(row)).toBe(true);
  const plain = buildElement('div');
  expect(makeSwipeable(plain, {})).toBe(plain);
});
