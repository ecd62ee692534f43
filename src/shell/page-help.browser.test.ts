import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { buildElement, makeDiv, setChildren } from '#foundation/ui/element.ts';
import { addPageHelpButton, closePageHelp } from './page-help.ts';
import { openHelpSheet } from './page-help-sheet.ts';

afterEach(() => {
  closePageHelp();
  setChildren(document.body);
});

const sheets = () => document.querySelectorAll('[role="dialog"]');

function drawPage(page: string): HTMLElement {
  const screen = makeDiv('', buildElement('h1', { class: 'page-title' }, 'A page'));
  addPageHelpButton(page, screen);
  addPageHelpButton(page, screen);
  setChildren(document.body, screen);
  return screen;
}

test('a page with help has one button, which opens the help', async () => {
  expect(drawPage('today').querySelectorAll('button')).toHaveLength(0);
  const buttons = drawPage('pillars').querySelectorAll('button');
  expect(buttons).toHaveLength(1);
  buttons[0]?.focus();
  await userEvent.keyboard('{Enter}');
  await expect.poll(() => sheets()[0]?.querySelector('h2')?.textContent).toBe('Pillars');
  await userEvent.keyboard('{Enter}');
  expect(sheets()).toHaveLength(0);
  expect(document.activeElement).toBe(buttons[0]);
});

test('only one help sheet is open at a time, and Escape only closes it', async () => {
  const onKey = vi.fn();
  document.addEventListener('keydown', onKey);
  openHelpSheet('week');
  openHelpSheet('vision');
  expect(sheets()).toHaveLength(1);
  await userEvent.keyboard('{Escape}');
  document.removeEventListener('keydown', onKey);
  expect([sheets().length, onKey.mock.calls.length]).toEqual([0, 0]);
});
