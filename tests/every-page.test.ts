import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { pageCatalog } from '#plan/pages/page-catalog.ts';
import { settingsSections } from '#shell/tables/sections.ts';
import { expectAccessible, visit } from './kit/visit.ts';

const wide = { viewport: { width: 1280, height: 800 }, reducedMotion: 'reduce' } as const;
const phone = { ...wide, viewport: { width: 390, height: 844 }, isMobile: true, hasTouch: true };

/** Goes to a page of the application, and gives the one that is shown: what nothing leads to yet is refused. */
async function goTo(page: Page, id: string): Promise<string | undefined> {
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

/** Presses the frontmost control whose name begins so. */
function pressFront(page: Page, words: string): Promise<void> {
  const named = { name: new RegExp(`^${words.replace('+', '\\+')}`) };
  const control = page.getByRole('button', named).or(page.getByRole('link', named));
  return control.filter({ visible: true }).last().click({ timeout: 10_000 });
}

/** What is pressed one after the other, from a page on, to come to each kind of window. */
const ways = {
  wide: [
    ['tasks', 'Walk after dinner', 'Does not repeat'],
    ['tasks', 'Walk after dinner', 'Pick'],
    ['habits', 'Eat a real breakfast'],
    ['notes', 'New', 'More options'],
    ['today', 'Today Settings'],
    ['today', 'Block Settings'],
    ['today', 'Arrange this page', 'Phone'],
    ['week', 'How this page works'],
    ['calendar', '1 task'],
    ['tasks', 'Find anything in Orvane'],
    ['tasks', 'Home', 'Home Settings'],
    ['tasks', 'Home', 'Group & Sort', '+ Add smart column'],
    ['tasks', 'Home', 'To do Column Settings'],
    ['calendar', 'Deep work', 'Edit'],
    ['tasks', 'Help'],
    ['tasks', 'Help', 'Smart add'],
    ['tasks', 'Walk after dinner', 'Delete', 'Trash'],
    ['planner', 'Planner Settings', 'Reminders'],
    ['reviewnow', 'Later', 'Show lists'],
    ['pillars', 'Health', 'Health Settings', 'Pick an icon'],
    ['balance', 'Log it', 'Link to a pillar'],
    ['goals', 'Lose 30 pounds', 'Edit', 'Add a photo'],
    ['goals', 'Be at home', 'Open full goal page', 'Be at home in this town Settings', 'Goal'],
    ['vision', 'Vision: Up the mountain', 'Add a photo'],
    ['vision', 'Vision board Settings', 'Custom columns'],
    ['tasks', 'Assistant'],
    ['tasks', 'Assistant', 'Focus mode', 'Start Focus'],
    ['planhome', 'Review my day'],
  ],
  phone: [
    ['tasks', 'Walk after dinner', 'Pick'],
    ['habits', 'Eat a real breakfast'],
    ['today', 'New'],
    ['today', 'Find'],
    ['today', 'You and the app'],
    ['today', 'You and the app', 'Help'],
    ['week', 'This page', 'The week Settings'],
    ['today', 'Group & Sort'],
    ['calendar', 'This page', 'Show the zones', '+ Dedicated zone'],
    ['reviewnow', 'Later', 'Someday', 'Someday'],
    ['pillars', 'Satisfaction'],
    ['pillars', 'Custom', 'Add group'],
    ['balance', 'Leave out'],
    ['vision', 'Vision: A garden that feeds us'],
    ['today', 'You and the app', 'Assistant', 'Focus mode', 'Start Focus', 'Mark done'],
  ],
} as const;

test.each([
  ['a wide screen', wide, ways.wide],
  ['a phone', phone, ways.phone],
])('everybody can use every page and window on %s', async (_name, device, presses) => {
  const page = await visit('/?demo#views', device);
  // What lies under the head of the hours goes by the time of the day.
  await page.clock.setFixedTime('2026-03-04T10:30:00Z');
  await page.reload();
  await page.getByRole('main').waitFor();
  const shown: string[] = [];
  const tooWide: string[] = [];
  for (const id of pageCatalog.keys()) {
    if ((await goTo(page, id)) !== id) continue;
    shown.push(id);
    await expectAccessible(page, `the page ${id}`);
    const width = await page.evaluate(() => document.documentElement.scrollWidth);
    if (width > device.viewport.width) tooWide.push(id);
  }
  expect(tooWide).toEqual([]);
  for (const { id } of settingsSections) {
    await goTo(page, `settings?q=${id}`);
    await expectAccessible(page, `the settings ${id}`);
  }
  expect(shown).toEqual(expect.arrayContaining(['today', 'week', 'tasks', 'habits', 'notes', 'views']));

  for (const [from, ...names] of presses) {
    await goTo(page, 'views');
    await goTo(page, from);
    for (const name of names) await pressFront(page, name);
    await expectAccessible(page, `${from}: ${names.join(', ')}`);
    for (let layer = 0; layer < names.length + 1; layer++) await page.keyboard.press('Escape');
  }
});
