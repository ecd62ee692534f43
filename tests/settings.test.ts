import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { signedIn } from './kit/account.ts';
import { changeAddress, visit, waitForAccount } from './kit/visit.ts';

/** Opens a section of Global Settings. */
async function openSection(page: Page, section: string): Promise<void> {
  await changeAddress(page, `#settings?q=${section}`);
}

test('a setting applies at once, and also on another device', async () => {
  const stored = await signedIn('dora-chooses@example.org');
  const [here, there] = [await visit('/#calendar', { stored }), await visit('/#calendar', { stored })];
  const theme = (page: Page) => page.locator('html').getAttribute('data-theme');
  const hours = (page: Page) => page.getByRole('main').getByText('15:00').count();
  await there.getByRole('main').getByText('3 PM').first().waitFor();

  await here.getByRole('main').getByText('3 PM').first().waitFor();
  await openSection(here, 'appearance');
  await here.getByRole('button', { name: 'Dark', exact: true }).first().click();
  expect(await theme(here)).toBe('black');
  await openSection(here, 'time');
  await here.getByRole('button', { name: /^24-hour/ }).click();
  await here.getByText('24-hour · ').waitFor();

  await waitForAccount(here);
  await there.evaluate(() => dispatchEvent(new Event('focus')));
  await expect.poll(() => theme(there)).toBe('black');
  await expect.poll(() => hours(there)).toBeGreaterThan(0);
});
