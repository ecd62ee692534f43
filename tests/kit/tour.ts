import type { BrowserContextOptions, Page } from 'playwright';
import { changeAddress, phoneDevice, visit } from './visit.ts';

const wide = { viewport: { width: 1280, height: 800 }, reducedMotion: 'reduce' } as const;

/** The devices on which the whole application is checked. */
export const tourDevices = {
  wide,
  phone: { ...wide, ...phoneDevice },
} as const;

/** How long a tour may take, in milliseconds. It visits dozens of pages, while other tests are running. */
export const wholeTour = 240_000;

/**
 * Opens the sample plan at half past ten. The time is fixed, because it determines which hours of the calendar are
 * behind its header.
 */
export async function openSamplePlan(device: BrowserContextOptions): Promise<Page> {
  const page = await visit('/?demo#views', device);
  await page.clock.setFixedTime('2026-03-04T10:30:00Z');
  await page.reload();
  await page.getByRole('main').waitFor();
  return page;
}

/**
 * Goes to a page of the application and returns the id of the page that is then shown: pages that can't be reached yet
 * are refused.
 */
export async function goTo(page: Page, id: string): Promise<string | undefined> {
  await changeAddress(page, `#${id}`);
  // The application follows the address in the next task, and may go on drawing in the next frame.
  const shown = await page.evaluate(async () => {
    await new Promise((drawn) => setTimeout(() => requestAnimationFrame(drawn), 20));
    return document.documentElement.dataset.page;
  });
  // The code of the page may still be loading.
  await page.locator('h1').first().waitFor({ state: 'attached' });
  return shown;
}
