/*
 * Walks one browser page through the page catalog and then through the settings sections, once per
 * device. At each stop, the checks from the kit cover accessibility, focus and reading aloud.
 * Pages wider than the device are collected on the way and reported together after the catalog.
 */
import { expect, test } from 'vitest';
import { pageCatalog } from '#plan/pages/page-catalog.ts';
import { settingsSections } from '#shell/tables/sections.ts';
import { focusFaults } from './kit/focus-walk.ts';
import { listenerFaults } from './kit/listener.ts';
import { goTo, openSamplePlan, tourDevices, wholeTour } from './kit/tour.ts';
import { expectAccessible } from './kit/visit.ts';

test.each([
  ['a wide screen', tourDevices.wide],
  ['a phone', tourDevices.phone],
])(
  'every page is accessible on %s',
  async (_name, device) => {
    const page = await openSamplePlan(device);
    expect(await focusFaults(page, 'body'), 'the focus around the page').toEqual([]);
    const shown: string[] = [];
    const tooWide: string[] = [];
    for (const id of pageCatalog.keys()) {
      // When the tour ends up on another page than the one asked for, the id is skipped, so no
      // page is checked under a wrong name.
      if ((await goTo(page, id)) !== id) continue;
      shown.push(id);
      await expectAccessible(page, `the page ${id}`);
      // The calendar has a month of days in its sidebar.
      const part = id === 'calendar' ? 'body' : 'main';
      expect(await focusFaults(page, part), `the focus on the page ${id}`).toEqual([]);
      expect(await listenerFaults(page), `the page ${id} read aloud`).toEqual([]);
      const width = await page.evaluate(() => document.documentElement.scrollWidth);
      if (width > device.viewport.width) tooWide.push(id);
    }
    expect(tooWide).toEqual([]);
    for (const { id } of settingsSections) {
      await goTo(page, `settings?q=${id}`);
      await expectAccessible(page, `the settings ${id}`);
      expect(await focusFaults(page), `the focus in the settings ${id}`).toEqual([]);
      expect(await listenerFaults(page), `the settings ${id} read aloud`).toEqual([]);
    }
    // The skip above could hide everything: if no page were reached, the loop would pass without a
    // single check. These six must have been shown.
    expect(shown).toEqual(expect.arrayContaining(['today', 'week', 'tasks', 'habits', 'notes', 'views']));
  },
  wholeTour,
);
