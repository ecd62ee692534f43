/*
 * Checks the limit of the phone layout at real window widths, and how a forced layout overrides
 * it.
 */
import { afterEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { currentScreen, forcedScreen, forceScreen, isPhoneWidth, screenIsForced } from './screen-mode.ts';

afterEach(() => forceScreen(null));

test('the layout follows the width of the window until a preview forces one', async () => {
  await page.viewport(860, 700);
  expect([isPhoneWidth(), currentScreen(), screenIsForced()]).toEqual([true, 'phone', false]);
  // 53.75em is 860 pixels at the usual 16 pixels per em, so this is the first width past the
  // limit.
  await page.viewport(861, 700);
  expect([isPhoneWidth(), currentScreen()]).toEqual([false, 'desktop']);
  forceScreen('phone');
  expect([currentScreen(), forcedScreen(), screenIsForced()]).toEqual(['phone', 'phone', true]);
  forceScreen('desktop');
  expect(screenIsForced()).toBe(false);
});
