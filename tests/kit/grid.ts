import type { Page } from 'playwright';
import { boxOf } from './visit.ts';

/** The column of a day on the calendar's grid of hours. */
export const column = (page: Page, day: string) => page.getByRole('group', { name: day, exact: true });

/** The texts of everything on a day. */
export const shownOn = (page: Page, day: string) => column(page, day).locator('.tg-open').allTextContents();

/** The position of a time of a day in the window. */
export async function placeOf(page: Page, day: string, hour: number): Promise<[x: number, y: number]> {
  const row = page.locator('.tg-hour').nth(Math.floor(hour));
  const [across, along] = await Promise.all([boxOf(column(page, day)), boxOf(row)]);
  return [across.x + across.width / 2, along.y + along.height * (hour % 1) + 3];
}

/** Drags what is under the pointer to a time of a day, and drops it there. */
export async function dragToTime(page: Page, day: string, hour: number): Promise<void> {
  await page.mouse.down();
  await page.mouse.move(...(await placeOf(page, day, hour)), { steps: 8 });
  await page.mouse.up();
}
