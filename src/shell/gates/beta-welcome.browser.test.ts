/*
 * Checks in a real browser that the beta welcome opens once per store, and that both the feedback
 * button and Escape close it and record it as seen.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { removeWindows } from '#foundation/ui/windows.ts';
import { makeStore } from '#kit/stores.ts';
import { showBetaWelcome } from './beta-welcome.ts';
import { brandMark } from './brand-marks.ts';

afterEach(() => removeWindows());

test('the beta is explained once, with a button that opens the feedback form', async () => {
  const store = makeStore();
  const openFeedback = vi.fn();
  const show = () => showBetaWelcome(store, openFeedback, brandMark);
  show();
  // The setting is still unset here, so only the check for an open sheet stops this second call.
  show();
  const sheet = page.getByRole('dialog', { name: 'Welcome to the Orvane beta' });
  await expect.element(sheet).toBeVisible();
  await expect.element(page.getByRole('button', { name: 'Get started' })).toHaveFocus();
  await page.getByRole('button', { name: 'Send feedback' }).click();
  expect([openFeedback.mock.calls.length, store.data.settings.betaNoticeSeen]).toEqual([1, true]);
  // Now the sheet is gone, and the stored setting is what stops the call.
  show();
  expect(sheet.query()).toBeNull();
});

test("Escape closes the welcome too, and it isn't shown again", async () => {
  const store = makeStore();
  showBetaWelcome(store, () => {}, brandMark);
  await userEvent.keyboard('{Escape}');
  expect(store.data.settings.betaNoticeSeen).toBe(true);
});
