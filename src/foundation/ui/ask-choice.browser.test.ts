import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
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

test('a press beside a question only dismisses it once the person can have seen it', async () => {
  vi.spyOn(performance, 'now').mockReturnValue(5_000);
  onTestFinished(() => void vi.restoreAllMocks());
  const answer = ask();
  const backdrop = document.querySelector('.ask-back');
  const pressAt = (timeStamp: number) => {
    for (const type of ['pointerdown', 'pointerup', 'click']) {
      const event = new PointerEvent(type, { bubbles: true });
      Object.defineProperty(event, 'timeStamp', { value: timeStamp });
      backdrop?.dispatchEvent(event);
    }
    return backdrop?.isConnected;
  };
  expect([pressAt(5_500), pressAt(6_500), await answer]).toEqual([true, false, null]);
});

test('a new question replaces the old one, which gets no answer', async () => {
  const first = ask();
  const second = ask();
  expect(await first).toBeNull();
  expect(document.querySelectorAll('[role="dialog"]')).toHaveLength(1);
  await userEvent.keyboard('{Enter}');
  expect(await second).toBe('one');
});
