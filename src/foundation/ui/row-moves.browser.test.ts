/*
 * Checks what happens once the pointer has rested for 2,500 milliseconds: a row that faded after a
 * press but is still there can be used again, and an action that fails doesn't hold up the one
 * queued after it.
 */
import { expect, test, vi } from 'vitest';
import { pressQuickly } from '#kit/quick-presses.ts';
import { buildElement, setChildren } from './element.ts';
import { removeButton } from './remove-button.ts';
import { whenHandRests } from './row-moves.ts';

test('a row that could not be removed comes back when the pointer rests', async () => {
  const remove = removeButton('Remove Milk', () => {});
  const row = buildElement('li', null, 'Milk', remove);
  setChildren(document.body, buildElement('ul', null, row));
  await pressQuickly(remove);
  expect([row.className, row.inert]).toEqual(['is-leaving', true]);
  await expect.poll(() => [row.className, row.inert], { timeout: 30_000 }).toEqual(['', false]);
  // By key, it stays.
  remove.click();
  expect(row.className).toBe('');
});

test('what waits for the pointer to rest is done even if something before it fails', async () => {
  const report = vi.spyOn(window, 'reportError').mockImplementation(() => {});
  const next = vi.fn();
  // This press makes `whenHandRests` queue both actions. After a key it would run them at once,
  // and the error would end the test here.
  window.dispatchEvent(new PointerEvent('pointerdown'));
  whenHandRests(() => {
    throw new Error('Gone');
  });
  whenHandRests(next);
  await expect.poll(() => next.mock.calls.length, { timeout: 30_000 }).toBe(1);
  expect(report).toHaveBeenCalledOnce();
});
