import type { BrowserContextOptions, Page } from 'playwright';
import { expect, inject, test } from 'vitest';
import type { ShareEngine } from '#cloud/sharing/share-engine.ts';
import { todayKey } from '#foundation/dates.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { standInKey } from '../backend/local/stand-in-key.ts';
import { Visitor } from '../backend/local/test-visitor.ts';
import { signedIn } from './kit/account.ts';
import { makeList, makePillar, makePlan, makeTask } from './kit/plans.ts';
import { openSharer } from './kit/sharers.ts';
import { makeStore } from './kit/stores.ts';
import { pressOn, type, visit } from './kit/visit.ts';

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

interface Spot {
  x: number;
  y: number;
}

interface Aim extends Spot {
  title: string;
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

/**
 * Keeps the pointer in use at a place, even if this computer takes seconds for the next press, and returns what ends that.
 * The page's own timer does it: after such a stop it runs before the one that lets the rows move.
 */
async function keepPointing(page: Page, { x, y }: Spot): Promise<() => Promise<void>> {
  const pointing = await page.evaluate(
    ([x = 0, y = 0]) => {
      const point = () =>
        document.elementFromPoint(x, y)?.dispatchEvent(new PointerEvent('pointermove', { bubbles: true }));
      point();
      return window.setInterval(point, 1_000);
    },
    [x, y],
  );
  return () => page.evaluate((pointing) => clearInterval(pointing), pointing);
}

/** Presses the mouse at a time that the browser is told, so that it counts even if the computer is slower. */
async function pressAtTime(page: Page, { x, y }: Spot, time: number, clickCount = 1): Promise<void> {
  const inside = await page.context().newCDPSession(page);
  const press = { x, y, button: 'left', clickCount, timestamp: time / 1_000 } as const;
  await inside.send('Input.dispatchMouseEvent', { type: 'mousePressed', ...press });
  await inside.send('Input.dispatchMouseEvent', { type: 'mouseReleased', ...press });
  await inside.detach();
}

/**
 * Ticks ten tasks as fast as a hand can, each where it was at first. Mice press one of them twice, and the last one again
 * after a moment.
 */
async function tickTen(page: Page, place: string, shareId?: string): Promise<void> {
  const aims = await tenAims(page, place);
  const isTouched = await page.evaluate(() => matchMedia('(pointer: coarse)').matches);
  const [last = { x: 0, y: 0 }] = aims.slice(-1);
  const rest = await keepPointing(page, last);
  let lastAt = 0;
  for (const [at, aim] of aims.entries()) {
    lastAt = Date.now();
    if (isTouched) await page.touchscreen.tap(aim.x, aim.y);
    else await page.mouse.click(aim.x, aim.y);
    if (at === 2 && !isTouched) await pressAtTime(page, aim, lastAt + 80, 2);
    await page.waitForTimeout(150);
  }
  if (!isTouched) {
    await page.waitForTimeout(600);
    await pressAtTime(page, last, lastAt + 750);
  }
  await rest();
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
    await page.evaluate((hash) => location.assign(hash), `#${route}`);
    await open?.(page);
    await tickTen(page, place);
    for (let left = 9; left >= 0; left--) {
      await page.keyboard.press('Control+z');
      expect(await doneTasks(page), place).toHaveLength(left);
    }
  }
}

/** Opens a tab of the planner, and there perhaps one of its parts. */
const plan =
  (tab: string, part?: string) =>
  async (page: Page): Promise<void> => {
    await page.getByRole('tab', { name: tab, exact: true }).click();
    if (part) await pressOn(page, part);
  };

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
    'the plan for the week': ['planner', plan('Week', 'All')],
  };
  await tickIn(places, 'tia@ticks.example', { viewport: { width: 1440, height: 1200 } });
});

test('a press right after something new has moved other rows under the mouse ticks none of them', async () => {
  const plan = JSON.stringify(planOfTicks());
  const stored = { ...(await signedIn('tess@ticks.example')), 'orvane.data.v1': plan };
  const page = await visit('/#tasks', { stored, viewport: { width: 1440, height: 1200 } });
  const meant: string[] = [];
  for (const place of ['today', 'tasks']) {
    await page.evaluate((hash) => location.assign(hash), `#${place}`);
    const aims = await tenAims(page, place);
    const [first = { title: '', x: 0, y: 0 }, last = first] = [aims[1], aims.at(-1)];
    await page.mouse.click(first.x, first.y);
    await page.keyboard.press('t');
    await page.getByRole('dialog').getByRole('textbox').first().waitFor();
    await type(page, 'Milk');
    await page.keyboard.press('Enter');
    const closedAt = Date.now();
    await expect.poll(() => aimsOn(page), { message: place }).not.toContainEqual(first);
    await pressAtTime(page, first, closedAt);
    // A tick that was meant, so that a wrong one would be stored by then. By keyboard, since a press on rows that are just
    // moving is for those that were there before.
    await page
      .getByRole('main')
      .getByRole('group', { name: last.title })
      .getByRole('button', { name: /^Mark/ })
      .press('Enter');
    meant.push(first.title, last.title);
    await expect.poll(() => doneTasks(page), { message: place }).toEqual(meant.sort());
  }
});

test('the same by finger', async () => {
  const places: Places = {
    'All tasks': ['tasks'],
    'the planner': ['planner', (page) => pressOn(page, 'Next ›')],
  };
  const phone = { viewport: { width: 390, height: 1400 }, isMobile: true, hasTouch: true };
  await tickIn(places, 'tom@ticks.example', phone);
  // These rows offer a day until they are done.
  await tickIn({ 'a shopping list': ['list?q=l-house'] }, 'tim@ticks.example', phone, planOfTicks(null));
});

test('the same on a list of somebody else', async () => {
  const { origin: url } = new URL(inject('address'));
  const ann = await Visitor.arrive({ url, key: standInKey() }, 'ann@ticks.example');
  const { store, engine } = openSharer(ann, makeStore(planOfTicks()));
  const share = await engine.shareBoard('list', 'l-house', 'House');
  if (!share) throw new Error('The list isn’t shared.');
  const stored = await signedIn('ben@ticks.example');
  await engine.invite(share.id, 'ben@ticks.example', 'coowner');
  await engine.run();
  const page = await visit('/#shared', { stored, viewport: { width: 1440, height: 1200 } });
  await pressOn(page, 'Accept');
  await page
    .getByRole('main')
    .getByRole('button', { name: /^House/ })
    .click();

  // What others change moves no rows while the pointer is in use there.
  const [, { x, y } = { x: 0, y: 0 }, third] = await tenAims(page, 'a shared list');
  const rest = await keepPointing(page, { x, y });
  store.deleteTask('t-ale');
  await engine.run();
  await page.evaluate(() => dispatchEvent(new Event('focus')));
  const knownTasks = () =>
    page.evaluate((id) => (globalThis as unknown as Console).orvane.shares.recordsOf(id).length, share.id);
  await expect.poll(knownTasks).toBe(titles.length - 1);
  expect(await aimsOn(page)).toContainEqual(third);
  await rest();
  await expect.poll(() => aimsOn(page)).toContainEqual({ ...third, x, y });
  await tickTen(page, 'a shared list', share.id);
});
