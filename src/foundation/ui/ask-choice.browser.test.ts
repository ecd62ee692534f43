import { afterEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { askChoice } from './ask-choice.ts';

afterEach(() => document.body.replaceChildren());

const ask = () =>
  askChoice('Delete it?', null, [
    { label: 'Cancel', value: null },
    { label: 'This one', value: 'one', isDefault: true },
    { label: 'All', value: 'all' },
  ]);

test.each([
  ['{Enter}', 'one'],
  ['{Escape}', null],
  // Who has gone on to another answer means that one.
  ['{Tab}{Enter}', 'all'],
])('%s answers %s', async (keys, expected) => {
  const answer = ask();
  await userEvent.keyboard(keys);
  expect([await answer, document.querySelector('[role="dialog"]')]).toEqual([expected, null]);
});

test('a new question leaves the old one without an answer', async () => {
  const first = ask();
  const second = ask();
  expect(await first).toBeNull();
  expect(document.querySelectorAll('[role="dialog"]')).toHaveLength(1);
  await userEvent.keyboard('{Enter}');
  expect(await second).toBe('one');
});
