import { afterEach, expect, test, vi } from 'vitest';
import { sayAloud } from './spoken.ts';

afterEach(() => document.body.replaceChildren());

const said = () => document.querySelector('.spoken[role="status"]')?.textContent;

test('what is said is the newest word, as things are once they are drawn, and it does not stay', async () => {
  vi.useFakeTimers();
  let place = 'before';
  sayAloud(() => 'never heard');
  sayAloud(() => place);
  // A status tells what changes in it, so that it stands there empty at first.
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
