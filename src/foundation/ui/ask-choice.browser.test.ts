import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { askChoice } from './ask-choice.ts';
import { pushOverlayHistory } from './overlay-history.ts';

afterEach(() => document.body.replaceChildren());

const ask = () =>
  askChoice('Delete it?', null, [
    { label: 'Cancel', value: null },
    { label: 'This one', value: 'one', isDefault: true },
    { label: 'All', value: 'all' },
  ]);

// This test comes first, because here no earlier question can still be stepping back in the browser's history.
test('Back closes only the question, without an answer', async () => {
  const onBack = vi.fn();
  const release = pushOverlayHistory(onBack);
  const answer = ask();
  history.back();
  expect([await answer, document.querySelector('[role="dialog"]')]).toEqual([null, null]);
  expect(onBack).not.toHaveBeenCalled();
  release();
});

test.each([
  ['{Enter}', 'one'],
  ['{Escape}', null],
  // Enter presses the focused button, not the default one.
  ['{Tab}{Enter}', 'all'],
])('%s answers %s', async (keys, expected) => {
  const answer = ask();
  await userEvent.keyboard(keys);
  expect([await answer, document.querySelector('[role="dialog"]')]).toEqual([expected, null]);
});

test('a new question replaces the old one, which gets no answer', async () => {
  const first = ask();
  const second = ask();
  expect(await first).toBeNull();
  expect(document.querySelectorAll('[role="dialog"]')).toHaveLength(1);
  await userEvent.keyboard('{Enter}');
  expect(await second).toBe('one');
});
