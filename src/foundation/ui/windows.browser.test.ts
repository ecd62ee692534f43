import '#foundation/theme.css';
import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { buildElement, makeButton, makeDiv, setChildren } from './element.ts';
import { textInput } from './fields.ts';
import { openSheet } from './sheet.ts';
import { openSideWindow } from './side-window.ts';
import { actionToast, removeToasts } from './toasts.ts';
import { openWindow, overlayOpen, removeWindows } from './windows.ts';

afterEach(() => {
  removeWindows();
  removeToasts();
  setChildren(document.body);
});

const back = async () => {
  const isBack = new Promise((done) => window.addEventListener('popstate', done, { once: true }));
  history.back();
  await isBack;
};

function openCovering(name: string, onLeave?: () => void) {
  const box = buildElement('div', { role: 'dialog', 'aria-label': name, tabIndex: -1 });
  return openWindow({ box, backdrop: makeDiv('key-sheet-back', box), onLeave });
}

test('what a message opens is in front of the sheet in use, and the message can be pressed above both', async () => {
  openSheet({ kind: 'a-sheet', head: buildElement('h2', null, 'New'), body: textInput('Title') });
  const body = [makeButton('', null, 'Inside')];
  const open = () =>
    openSideWindow({ key: 'a', draw: () => ({ name: 'Home', panes: [{ id: 'g', label: 'g', body }] }) });
  actionToast('Added', 'Open it', open);
  await userEvent.click(document.querySelector('.toast-act') as Element);
  await userEvent.click(body[0] as Element);
  expect(document.querySelector('.sw')?.contains(document.activeElement)).toBe(true);
  await userEvent.keyboard('{Escape}');
  expect([document.querySelector('.sw'), document.querySelectorAll('.key-sheet').length]).toEqual([null, 1]);
});

test('the focus stays in the window, even if the page behind it asks for it, and no edit is ended by that', () => {
  const behind = textInput('Behind');
  document.body.append(behind);
  const title = textInput('Title');
  const moved = vi.fn();
  for (const type of ['blur', 'focusout']) {
    title.addEventListener(type, moved);
    behind.addEventListener(type, moved);
  }
  openSheet({ kind: 'a-sheet', head: buildElement('h2', null, 'New'), body: title, focus: title });
  behind.focus();
  expect([document.activeElement, moved.mock.calls]).toEqual([title, []]);
  removeWindows();
  behind.focus();
  expect([document.activeElement, overlayOpen()]).toEqual([behind, false]);
});

test('Back leaves the front window, also when one that was to be left has asked a question', async () => {
  const names = () => [...document.querySelectorAll('[role="dialog"]')].map(({ ariaLabel }) => ariaLabel);
  openCovering('Task', () => void openCovering('Discard?'));
  await back();
  expect(names()).toEqual(['Task', 'Discard?']);
  await back();
  expect(names()).toEqual(['Task']);
  await back();
  expect(names()).toEqual(['Task', 'Discard?']);
});
