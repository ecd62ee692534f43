import { expect, test } from 'vitest';
import { expectAccessible, visit } from './kit/visit.ts';

test.each(['draft', 'black'])('the page opens in the theme "%s" of the last visit', async (theme) => {
  const page = await visit('/', { stored: { 'orvane.theme': theme } });
  await expect.poll(() => page.locator('#app').textContent()).not.toBe('');
  expect(await page.locator('html').getAttribute('data-theme')).toBe(theme);
  await expectAccessible(page);
});
