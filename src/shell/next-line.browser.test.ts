import { beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { buildElement } from '#foundation/ui/element.ts';
import { renameableLabel } from '#foundation/ui/fields.ts';
import { openFloating } from '#foundation/ui/floating.ts';
import { openRowMenu } from '#foundation/ui/row-menu.ts';
import { wordPaceMs } from '#foundation/ui/timings.ts';
import { openWindow } from '#foundation/ui/windows.ts';
import { startShell } from '#kit/started-shell.ts';
import { offerNextLine } from './next-line.ts';
import { registerOpeners } from './openers.ts';
import { registerPages } from './page-builders.ts';
import { typeOnIn } from './typing.ts';

const line = buildElement('input');
const button = buildElement('button', null, 'Add');
registerPages(Object.fromEntries(['today', 'week', 'notes'].map((id) => [id, () => buildElement('h1')])));

vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
let now = 0;
// This comes before the listeners of the application, so the pace doesn't depend on that of the test.
const keepPace = (event: Event) => {
  now += 100;
  Object.defineProperty(event, 'timeStamp', { value: now });
};
addEventListener('keydown', keepPace, { capture: true });
const shell = startShell('week');
beforeEach(() => shell.go('week'));
const pause = (length = wordPaceMs) => {
  now += length;
  vi.advanceTimersByTime(length);
};

test('after something was added, words begin the next line, while a single letter is still a shortcut', async () => {
  document.body.append(line, button);
  // There is a pause at each bar.
  const typeNext = async (keys: string) => {
    line.value = '';
    button.focus();
    offerNextLine(() => line.focus());
    for (const part of keys.split('|')) {
      await userEvent.keyboard(part);
      pause();
    }
    return [line.value, shell.current];
  };
  expect(await typeNext('xylophone')).toEqual(['xylophone', 'week']);
  expect(await typeNext('note to Ann')).toEqual(['note to Ann', 'week']);
  // The focused button doesn't take the space.
  expect(await typeNext('a tent')).toEqual(['a tent', 'week']);
  expect(await typeNext('n{Backspace}')).toEqual(['', 'week']);
  expect(await typeNext('{Escape}x')).toEqual(['', 'week']);
  expect(await typeNext('{ArrowDown}x')).toEqual(['', 'week']);
  expect(await typeNext('d')).toEqual(['', 'today']);
  expect(await typeNext('d|n')).toEqual(['', 'notes']);
  expect(await typeNext('dn')).toEqual(['', 'notes']);
  // The second letter comes so late that the first one was taken for a shortcut. With Caps Lock, it never is.
  expect(await typeNext('n|uts')).toEqual(['nuts', 'notes']);
  expect(await typeNext('d|ates')).toEqual(['dates', 'today']);
  expect(await typeNext('c|a|ndy')).toEqual(['candy', 'today']);
  expect(await typeNext('N|uts')).toEqual(['Nuts', 'today']);
});

test('each letter is a shortcut at any pace, until one opens a field for the others', async () => {
  const openNew = vi.fn(() => line.focus());
  registerOpeners({ openNew });
  document.body.append(line);
  const typeOnPage = async (keys: string, finish?: () => void) => {
    shell.go('week');
    openNew.mockClear();
    line.value = '';
    line.blur();
    pause();
    await userEvent.keyboard('{Escape}');
    finish?.();
    for (const part of keys.split('|')) {
      await userEvent.keyboard(part);
      pause();
    }
    return [shell.current, openNew.mock.calls.length, line.value];
  };
  expect(await typeOnPage('dn')).toEqual(['notes', 0, '']);
  expect(await typeOnPage('nd')).toEqual(['today', 0, '']);
  expect(await typeOnPage('n|d')).toEqual(['today', 0, '']);
  expect(await typeOnPage('decall Ann')).toEqual(['today', 1, 'call Ann']);

  // Also after something was finished, where other letters begin the next line or do nothing.
  const nextLine = vi.fn(() => line.focus());
  for (const finish of [() => offerNextLine(nextLine), () => offerNextLine()]) {
    expect(await typeOnPage('tcall Ann', finish)).toEqual(['week', 1, 'call Ann']);
    expect(await typeOnPage('dtcall Ann', finish)).toEqual(['today', 1, 'call Ann']);
    expect(await typeOnPage('d|tcall Ann', finish)).toEqual(['today', 1, 'call Ann']);
  }
  expect(nextLine).not.toHaveBeenCalled();
  expect(await typeOnPage('put it down', () => offerNextLine())).toEqual(['week', 0, '']);
});

test('ArrowDown goes to the first task in sight after a page was opened by its letter', async () => {
  const title = buildElement('button', { class: 'title' }, 'Call Ann');
  const hidden = buildElement('button', { class: 'title', hidden: true }, 'Call Bob');
  const row = buildElement('div', { dataset: { task: 't' } }, hidden, title);
  document.body.append(buildElement('div', { class: 'strip' }, row));
  await userEvent.keyboard('{Escape}d{Shift>}{ArrowDown}{/Shift}');
  expect(document.activeElement).not.toBe(title);
  await userEvent.keyboard('{ArrowDown}');
  expect(document.activeElement).toBe(title);
});

test('after Escape in a field of a page or window, the next letter is a shortcut', async () => {
  document.body.append(line);
  line.value = '';
  line.focus();
  await userEvent.keyboard('{Escape}n');
  expect([line.value, shell.current]).toEqual(['', 'notes']);

  shell.go('week');
  const box = buildElement('div', { tabIndex: -1 }, line);
  openWindow({ box, backdrop: buildElement('div', null, box), focus: line, staysOnEscapeInField: true });
  typeOnIn(box, () => line.focus());
  await userEvent.keyboard('New{Escape}');
  // The person looks something up in another tab.
  box.dispatchEvent(new FocusEvent('blur'));
  await userEvent.keyboard('n');
  expect([line.value, shell.current, box.isConnected]).toEqual(['New', 'notes', false]);
});

test('words that follow a finished text change no page and press no button', async () => {
  const press = vi.fn();
  button.addEventListener('click', press);
  document.body.append(line, button);
  line.focus();
  await userEvent.keyboard('Trips{Enter}');
  button.focus();
  await userEvent.keyboard('packing list for Dad');
  pause();
  expect(shell.current).toBe('week');
  expect(press).not.toHaveBeenCalled();
  await userEvent.keyboard('n');
  pause();
  expect(shell.current).toBe('notes');
});

test('in a menu, letters go to the item that begins with them, and Enter takes it at once', async () => {
  const run = vi.fn();
  document.body.append(button);
  for (const keys of ['gro', 'Gr', 'ggg', 'tx', 'g{ArrowDown}t']) {
    pause(2_000);
    const labels = ['Inbox', '🌱 Garden', 'Groceries', 'Trips'];
    openRowMenu({ anchor: button, items: labels.map((label) => ({ label, run: () => run(label) })) });
    await userEvent.keyboard(`${keys}{Enter}`);
  }
  expect(run.mock.calls.flat()).toEqual(['Groceries', 'Groceries', '🌱 Garden', 'Trips', 'Trips']);
  expect(shell.current).toBe('week');
});

test('words that follow a new name don’t replace it', async () => {
  const rename = vi.fn();
  const label = renameableLabel('Trips', '', rename);
  document.body.append(label);
  label.focus();
  await userEvent.keyboard('{Enter}Long trips{Enter}more info{Enter}and more{Enter}');
  expect(rename.mock.calls).toEqual([['Long trips']]);
});

test('words that follow a press beside a window, which has only closed it, change no page', async () => {
  document.body.append(line, button);
  const element = buildElement('section', { role: 'dialog' }, 'Details');
  openFloating({ element, anchor: button });
  await userEvent.click(document.body, { position: { x: 1, y: 1 }, force: true });
  expect(element.isConnected).toBe(false);
  await userEvent.keyboard('nap');
  pause();
  expect(shell.current).toBe('week');
});
