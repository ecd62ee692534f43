import { afterEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { closeWindows } from './windows.ts';
import '#foundation/theme.css';
import { makeButton, setChildren } from './element.ts';
import { buildGlyphPicker, openGlyphPicker } from './glyph-picker.ts';

afterEach(() => {
  closeWindows();
  setChildren(document.body);
});

test('an icon can be found by typing and removed by a second press, and Escape first clears the search', async () => {
  const [onPick, onHue, done] = [vi.fn(), vi.fn(), vi.fn()];
  const anchor = makeButton('', null, 'Open');
  document.body.append(anchor);
  openGlyphPicker(anchor, { value: '🏠', hue: 190, onPick, onHue, hueNone: null }, done);
  const search = document.querySelector('input');
  await vi.waitFor(() => expect(document.activeElement).toBe(search));
  await userEvent.keyboard('gym cardio');
  expect(document.querySelector('.glyph-grid')?.textContent).toBe('Nothing by that name.');
  await userEvent.keyboard('{Escape}gym{Enter}');
  expect(onPick).toHaveBeenLastCalledWith('🏋️');
  document.querySelector<HTMLElement>('.glyph-choice.on')?.click();
  expect(onPick).toHaveBeenLastCalledWith(undefined);
  expect(document.querySelectorAll('.cswatch')).toHaveLength(12);
  await userEvent.click(page.getByRole('button', { name: 'Blue', exact: true }));
  expect(onHue).toHaveBeenCalledWith(215);
  search?.focus();
  await userEvent.keyboard('{Escape}{Escape}');
  expect([document.querySelector('.glyph-pop'), done.mock.calls.length]).toEqual([null, 1]);
  expect(buildGlyphPicker({ onPick }).querySelector('.cswatch')).toBeNull();
});
