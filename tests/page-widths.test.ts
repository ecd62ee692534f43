import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { readableItems, roomFaults } from './kit/page-room.ts';
import { goTo, openSamplePlan, wholeTour } from './kit/tour.ts';

const pages = [
  ...['today', 'week', 'calendar', 'tasks', 'habits', 'notes', 'goals', 'pillars', 'balance', 'vision'],
  ...[
    'planner',
    'planner?q=week',
    'planner?q=month',
    'belt',
    'matrix',
    'habitreview',
    'reviewnow',
    'planhome',
  ],
  ...[
    'orvhome',
    'recaps',
    'blocks',
    'views',
    'notepads',
    'notepad?q=np-default',
    'chat',
    'start',
    'settings',
  ],
];

/**
 * The addresses of a list, a goal, a pillar, a folder and a view. They are different in every demo, so the search and
 * the sidebar lead there.
 */
async function singlePages(page: Page): Promise<string[]> {
  const addresses: string[] = [];
  const keepAddress = async (name: string) => {
    await page.getByRole('heading', { name, level: 1 }).waitFor();
    addresses.push(new URL(page.url()).hash.slice(1));
  };
  for (const name of ['PMP Certification', 'Earn the PMP certificate', 'Health']) {
    await page.keyboard.press('s');
    await page.getByRole('dialog', { name: 'Find anything' }).waitFor();
    await page.keyboard.type(name);
    await page.keyboard.press('Enter');
    await keepAddress(name);
  }
  await goTo(page, 'today');
  await page.getByRole('button', { name: 'New view', exact: true }).click();
  await page.keyboard.type('House and view');
  await page.keyboard.press('Enter');
  await keepAddress('House and view');
  // The first view comes with an introduction over it.
  await page.keyboard.press('Escape');
  await page.getByRole('button', { name: 'New folder', exact: true }).click();
  await keepAddress('New folder');
  return addresses;
}

const landscape = { viewport: { width: 1440, height: 900 }, reducedMotion: 'reduce' } as const;

test.each([
  { name: 'with the sidebar', widths: [600, 768, 900, 1024, 1180, 1440, 1920] },
  { name: 'without the sidebar', widths: [900, 1024, 1180, 1440, 1920], isClosed: true },
  { name: 'on a touch screen', widths: [768, 1024, 1180], device: { hasTouch: true, isMobile: true } },
])(
  '$name, every page can be read and used at every width',
  async ({ widths, isClosed, device }) => {
    const page = await openSamplePlan({ ...landscape, ...device });
    const shown = [...pages, ...(await singlePages(page))];
    if (isClosed) await page.getByTitle('Hide the sidebar').click();
    const faults: string[] = [];
    for (const id of shown) {
      expect(id).toContain(await goTo(page, id));
      for (const width of widths) {
        await page.setViewportSize({ width, height: 900 });
        // The page is drawn again when it gets narrow or wide, which takes longer on a busy machine.
        let found: string[] = [];
        for (let look = 0; look === 0 || (found.length > 0 && look < 10); look++) {
          await page.evaluate(
            (ms) => new Promise((drawn) => setTimeout(() => requestAnimationFrame(drawn), ms)),
            30 * (look + 1),
          );
          found = await roomFaults(page);
        }
        for (const fault of found) faults.push(`${id}, ${width} px: ${fault}`);
      }
    }
    expect(faults).toEqual([]);
  },
  wholeTour,
);

test(
  'every item of a page is printed, on paper of both positions',
  async () => {
    const page = await openSamplePlan(landscape);
    const lost: string[] = [];
    let found = 0;
    for (const id of [...pages, ...(await singlePages(page))]) {
      await goTo(page, id);
      const items = await readableItems(page);
      found += items.length;
      await page.emulateMedia({ media: 'print' });
      for (const [width, height] of [
        [718, 1047],
        [1047, 718],
      ] as const) {
        await page.setViewportSize({ width, height });
        const printed = new Set(await readableItems(page));
        for (const item of items) if (!printed.has(item)) lost.push(`${id}, ${width} px: ${item}`);
      }
      await page.emulateMedia({ media: 'screen' });
      await page.setViewportSize(landscape.viewport);
    }
    expect(lost).toEqual([]);
    expect(found).toBeGreaterThan(100);
  },
  wholeTour,
);
