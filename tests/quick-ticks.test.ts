import type { BrowserContextOptions, Page } from 'playwright';
import { expect, inject, test } from 'vitest';
import type { ShareEngine } from '#cloud/sharing/share-engine.ts';
import { todayKey } from '#foundation/dates.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { weekToPlan } from '#plan/planning/planned-periods.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { standInKey } from '../backend/local/stand-in-key.ts';
import { signedIn } from './kit/account.ts';
import { makeList, makePillar, makePlan, makeTask } from './kit/plans.ts';
import { openSharer } from './kit/sharers.ts';
import { makeStore } from './kit/stores.ts';
import { changeAddress, phoneDevice, pressOn, swipe, visit } from './kit/visit.ts';
import { Visitor } from './kit/visitor.ts';

const titles = ['Ale', 'Bun', 'Cod', 'Dip', 'Egg', 'Fig', 'Gum', 'Ham', 'Ice', 'Jam', 'Kiwi', 'Leek'];

/** A plan with a dozen tasks on a list of a pillar, for today or without a day. */
function planOfTicks(scheduledFor: string | null = todayKey()): PlanDocument {
  const inbox = makeList('Inbox', { isInbox: true, isDefault: true, order: -1 });
  const house = makeList('House', { pillarId: 'p-home' });
  const fields = { listId: house.id, scheduledFor, createdAt: new Date().toISOString() };
  return makePlan({
    lists: [inbox, house],
    pillars: [makePillar('Home')],
    tasks: titles.map((title, order) => makeTask(title, { ...fields, order })),
    settings: { betaNoticeSeen: true, calendarInviteSeen: true },
  });
}

interface Aim {
  title: string;
  x: number;
  y: number;
}

/** Where the ticks of open tasks are that can be pressed now. */
function aimsOn(page: Page): Promise<Aim[]> {
  return page.evaluate((titles) => {
    const aims = new Map<string, Aim>();
    for (const tick of document.querySelectorAll('main button')) {
      if (!/^Mark (.* )?done\b/.test(tick.ariaLabel ?? '')) continue;
      const { x, y, width, height } = tick.getBoundingClientRect();
      const aim = { x: x + width / 2, y: y + height / 2 };
      if (!tick.contains(document.elementFromPoint(aim.x, aim.y))) continue;
      let title: string | undefined;
      for (let row = tick.parentElement; row && !title; row = row.parentElement) {
        title = titles.find((each) => row?.textContent?.includes(each));
      }
      if (title && !aims.has(title)) aims.set(title, { title, ...aim });
    }
    return [...aims.values()];
  }, titles);
}

/** The ticks as soon as there are ten of them and nothing moves any more. */
async function tenAims(page: Page, place: string): Promise<Aim[]> {
  let aims: Aim[] = [];
  const areAtRest = async () => {
    const before = JSON.stringify(aims);
    aims = await aimsOn(page);
    return aims.length >= 10 && before === JSON.stringify(aims);
  };
  await expect.poll(areAtRest, { interval: 200, message: place }).toBe(true);
  return aims.slice(0, 10);
}

/** What the page offers in the console. */
interface Console {
  orvane: { store: PlanStore; shares: ShareEngine };
}

/** The titles of the tasks that are done: on a list that others share with the person, or else in their plan. */
const doneTasks = (page: Page, shareId = '') =>
  page.evaluate((shareId) => {
    const { orvane } = globalThis as unknown as Console;
    const tasks = shareId
      ? orvane.shares.recordsOf(shareId).map(({ data }) => data)
      : orvane.store.data.tasks;
    return tasks.flatMap((task) => ('status' in task && task.status === 'done' ? task.title : [])).sort();
  }, shareId);

/** How long a hand waits before its next tick. */
const pausesMs = [150, 350, 150, 700, 150, 1_100, 150, 1_500, 150, 150];

/**
 * Ticks ten tasks, some as fast as a hand can, each where it was at first, and one of them by a double click. Each counts
 * at once.
 */
async function tickTen(page: Page, place: string, shareId?: string): Promise<void> {
  const aims = await tenAims(page, place);
  for (const [at, { title, x, y }] of aims.entries()) {
    if (at === 2) await page.mouse.dblclick(x, y);
    else await page.mouse.click(x, y);
    expect(await doneTasks(page, shareId), place).toContain(title);
    await page.waitForTimeout(pausesMs[at] ?? 0);
  }
  const meant = aims.map(({ title }) => title).sort();
  await expect.poll(() => doneTasks(page, shareId), { message: place }).toEqual(meant);
}

type Places = Readonly<Record<string, readonly [route: string, open?: (page: Page) => Promise<void>]>>;

/** Ticks ten tasks in each place, and takes every tick back. */
async function tickIn(
  places: Places,
  email: string,
  device: BrowserContextOptions,
  plan = planOfTicks(),
): Promise<void> {
  const stored = { ...(await signedIn(email)), 'orvane.data.v1': JSON.stringify(plan) };
  const page = await visit('/#tasks', { stored, ...device });
  for (const [place, [route, open]] of Object.entries(places)) {
    await changeAddress(page, `#${route}`);
    await open?.(page);
    await tickTen(page, place);
    for (let left = 9; left >= 0; left--) {
      await page.keyboard.press('Control+z');
      expect(await doneTasks(page), place).toHaveLength(left);
    }
  }
}

/** Opens a tab of the planner. */
const plan = (tab: string) => (page: Page) => page.getByRole('tab', { name: tab, exact: true }).click();

/** Opens all that is planned for the week of today. On the weekend, the planner begins with the next week. */
async function planOfThisWeek(page: Page): Promise<void> {
  await plan('Week')(page);
  if (weekToPlan(todayKey()) > todayKey()) await pressOn(page, 'Previous week');
  await pressOn(page, 'All');
}

test('quick ticks reach the tasks that they were aimed at, and can be taken back one by one', async () => {
  const places: Places = {
    'All tasks': ['tasks'],
    Today: ['today'],
    'The week': ['week'],
    'a list': ['list?q=l-house'],
    'a pillar': ['pillar?q=p-home'],
    'the calendar': ['calendar'],
    'the plan for today': ['planner', plan('Today')],
    'what is left over': ['planner', plan('Tomorrow')],
    'the plan for the week': ['planner', planOfThisWeek],
  };
  await tickIn(places, 'tia@ticks.example', { viewport: { width: 1440, height: 1200 } });
});

test('the same by finger', async () => {
  const places: Places = {
    'All tasks': ['tasks'],
    'the planner': ['planner', (page) => pressOn(page, 'Next ›')],
  };
  const phone = { ...phoneDevice, viewport: { width: 390, height: 1400 } };
  await tickIn(places, 'tom@ticks.example', phone);
  // These rows offer a day until they are done.
  await tickIn({ 'a shopping list': ['list?q=l-house'] }, 'tim@ticks.example', phone, planOfTicks(null));
});

test('what a finger does to other rows is shown while the ticked one keeps its place', async () => {
  const stored = {
    ...(await signedIn('tea@ticks.example')),
    'orvane.data.v1': JSON.stringify(planOfTicks(null)),
  };
  const phone = { ...phoneDevice, viewport: { width: 390, height: 1400 } };
  const page = await visit('/#list?q=l-house', { stored, ...phone });
  const row = (title: string) => page.getByRole('main').getByRole('group', { name: title, exact: true });
  const rows = () => page.locator('main .task .title').allTextContents();
  await expect.poll(rows).toEqual(titles);
  await row('Ale').getByRole('button', { name: 'Mark done' }).tap();
  await swipe(page, row('Cod'), -200);
  await expect
    .poll(rows, { timeout: 2_000 })
    .toEqual(titles.filter((title) => !['Ale', 'Cod'].includes(title)));
});

test('the same on a list of somebody else', async () => {
  const { origin: url } = new URL(inject('address'));
  const ann = await Visitor.arrive({ url, key: standInKey() }, 'ann@ticks.example');
  const { engine } = openSharer(ann, makeStore(planOfTicks()));
  const share = await engine.shareBoard('list', 'l-house', 'House');
  if (!share) throw new Error('The list isn’t shared.');
  const stored = await signedIn('ben@ticks.example');
  await engine.invite(share.id, 'ben@ticks.example', 'coowner');
  await engine.run();
  const page = await visit('/#shared', { stored, viewport: { width: 1440, height: 1200 } });
  await page.getByRole('button', { name: /^Notifications.*unread/ }).click();
  await pressOn(page, 'Accept');
  await page.keyboard.press('Escape');
  await page
    .getByRole('main')
    .getByRole('button', { name: /^House/ })
    .click();
  await tickTen(page, 'a shared list', share.id);
});
