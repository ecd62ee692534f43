import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { signedIn } from './kit/account.ts';
import { pressOn, type, visit, waitForAccount } from './kit/visit.ts';

/** Finds a setting through the search, and goes to it. */
async function find(page: Page, word: string, setting: string): Promise<void> {
  await pressOn(page, 'Find');
  await type(page, word);
  await page.getByRole('row', { name: `Setting ${setting}` }).click();
  await page.getByRole('dialog', { name: 'Find anything' }).waitFor({ state: 'detached' });
}

test('a setting can be found by a word, applies at once, and also applies on another device', async () => {
  const stored = await signedIn('dora-chooses@example.org');
  const [here, there] = [await visit('/#calendar', { stored }), await visit('/#calendar', { stored })];
  const theme = (page: Page) => page.locator('html').getAttribute('data-theme');
  const hours = (page: Page) => page.getByRole('main').getByText('15:00').count();
  await there.getByRole('main').getByText('3 PM').first().waitFor();

  await here.getByRole('main').getByText('3 PM').first().waitFor();
  await find(here, 'dark mode', 'Dark');
  await here.getByRole('button', { name: 'Dark', exact: true }).first().click();
  expect(await theme(here)).toBe('black');
  await find(here, 'am pm', 'Clock');
  await here.getByRole('button', { name: /^24-hour/ }).click();
  await here.getByText('24-hour · ').waitFor();

  await waitForAccount(here);
  await there.evaluate(() => dispatchEvent(new Event('focus')));
  await expect.poll(() => theme(there)).toBe('black');
  await expect.poll(() => hours(there)).toBeGreaterThan(0);
});
