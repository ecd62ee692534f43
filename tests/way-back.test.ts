import { expect, test } from 'vitest';
import { tourDevices } from './kit/tour.ts';
import { pressOn, visit } from './kit/visit.ts';

test('Back returns to what was there before, where it was scrolled to', async () => {
  const page = await visit('/?demo#today', tourDevices.phone);
  const scrolled = () => page.evaluate(() => Math.round(scrollY));
  // Parts of the page may still be loading.
  const scrollDown = (top: number) =>
    expect
      .poll(async () => {
        await page.evaluate((to) => scrollTo(0, to), top);
        return scrolled();
      })
      .toBe(top);
  const isAt = async (title: string, top: number) => {
    await page.getByRole('heading', { name: title, level: 1 }).waitFor({ state: 'attached' });
    await expect.poll(scrolled).toBe(top);
  };
  await page.clock.setFixedTime('2026-03-04T10:30:00Z');
  await page.reload();
  await scrollDown(400);
  await pressOn(page, 'Notes');
  await isAt('All notes', 0);
  await page.goBack();
  await isAt('Today', 400);
});
