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
const landscape = { viewport: { width: 1440, height: 900 }, reducedMotion: 'reduce' } as const;

test.each([
  { name: 'with the sidebar', widths: [600, 768, 900, 1024, 1180, 1440, 1920] },
  { name: 'without the sidebar', widths: [900, 1024, 1180, 1440, 1920], isClosed: true },
  { name: 'on a touch screen', widths: [768, 1024, 1180], device: { hasTouch: true, isMobile: true } },
])(
  '$name, every page can be read and used at every width',
  async ({ widths, isClosed, device }) => {
    const page = await openSamplePlan({ ...landscape, ...device });
    if (isClosed) await page.getByTitle('Hide the sidebar').click();
    const faults: string[] = [];
    for (const id of pages) {
      await page.setViewportSize(landscape.viewport);
      expect(id).toContain(await goTo(page, id));
      for (const width of widths) {
        await page.setViewportSize({ width, height: 900 });
        // The page is drawn again when it gets narrow or wide.
        await page.evaluate(() => new Promise((drawn) => setTimeout(() => requestAnimationFrame(drawn), 30)));
        for (const fault of await roomFaults(page)) faults.push(`${id}, ${width} px: ${fault}`);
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
    for (const id of pages) {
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
