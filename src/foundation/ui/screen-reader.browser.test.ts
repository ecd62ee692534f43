import { afterEach, expect, test, vi } from 'vitest';
import { sayAloud } from './screen-reader.ts';

afterEach(() => document.body.replaceChildren());

const said = () => document.querySelector('.spoken[role="status"]')?.textContent;

test('only the latest words are read out, computed after the redraw, and then removed', async () => {
  vi.useFakeTimers();
  let place = 'before';
  sayAloud(() => 'never heard');
  sayAloud(() => place);
  // Screen readers only read out changes of a status element, so it must be on the page before its text.
  expect(said()).toBe('');
  place = 'after';
  await vi.advanceTimersByTimeAsync(500);
  expect(said()).toBe('after');
  await vi.advanceTimersByTimeAsync(10_000);
  expect(said()).toBe('');
  document.body.replaceChildren();
  sayAloud(() => 'again');
  await vi.advanceTimersByTimeAsync(500);
  expect(said()).toBe('again');
  vi.useRealTimers();
});
