import type { BrowserContextOptions, Page } from 'playwright';
import { visit } from './visit.ts';

const wide = { viewport: { width: 1280, height: 800 }, reducedMotion: 'reduce' } as const;

/** What the whole application is looked at on. */
export const tourDevices = {
  wide,
  phone: { ...wide, viewport: { width: 390, height: 844 }, isMobile: true, hasTouch: true },
} as const;

/** How long a tour may take in ms: it visits dozens of places, beside all other tests. */
export const wholeTour = 240_000;

/** Opens the sample plan at half past ten: what lies under the head of the hours goes by the time of the day. */
export async function openSamplePlan(device: BrowserContextOptions): Promise<Page> {
  const page = await visit('/?demo#views', device);
  await page.clock.setFixedTime('2026-03-04T10:30:00Z');
  await page.reload();
  await page.getByRole('main').waitFor();
  return page;
}

/** Goes to a page of the application, and gives the one that is shown: what nothing leads to yet is refused. */
export async function goTo(page: Page, id: string): Promise<string | undefined> {
  await page.evaluate((hash) => location.assign(hash), `#${id}`);
  // The address is followed on the next task, and what is drawn by then may be drawn on in a frame.
  const shown = await page.evaluate(async () => {
    await new Promise((drawn) => setTimeout(() => requestAnimationFrame(drawn), 20));
    return document.documentElement.dataset.page;
  });
  // The code of a page may still be on its way.
  await page.locator('h1').first().waitFor({ state: 'attached' });
  return shown;
}
