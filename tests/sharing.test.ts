import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { signedIn } from './kit/account.ts';
import { makeList, makePlan, makeTask } from './kit/plans.ts';
import { expectAccessible, pressOn, type, visit, waitForToast } from './kit/visit.ts';

/** A person's device with a plan of their own, after the welcome screens. */
async function deviceOf(email: string, path: string, plan = makePlan()): Promise<Page> {
  Object.assign(plan.settings, { betaNoticeSeen: true, calendarInviteSeen: true });
  const stored = { ...(await signedIn(email)), 'orvane.data.v1': JSON.stringify(plan) };
  return visit(path, { stored });
}

/** What somebody does with a task. */
type Act = (page: Page, task: string) => Promise<void>;

const bell = (page: Page) => page.getByRole('button', { name: /^Notifications — / });

/** Returns to the page, as people do, until a text is there, or until it has disappeared. */
async function waitToSee(page: Page, text: string, isThere = true): Promise<void> {
  const look = async () => {
    await page.evaluate(() => dispatchEvent(new Event('focus')));
    return page.getByText(text, { exact: true }).first().isVisible();
  };
  await expect.poll(look, { interval: 500, message: text }).toBe(isThere);
}

async function waitForBell(page: Page, says: string): Promise<void> {
  const look = async () => {
    await page.evaluate(() => dispatchEvent(new Event('focus')));
    return bell(page).getAttribute('aria-label');
  };
  await expect.poll(look, { interval: 500 }).toBe(`Notifications — ${says}`);
}

test('two people share a list and see each other’s changes, until one of them is removed', async () => {
  const groceries = makeList('Groceries');
  const tasks = ['Milk', 'Bread'].map((title, order) => makeTask(title, { listId: groceries.id, order }));
  const plan = makePlan({ tasks });
  plan.lists.push(groceries);
  const ann = await deviceOf('ann@sharing.example', `/#list?q=${groceries.id}`, plan);
  const ben = await deviceOf('ben@sharing.example', '/#today');

  await pressOn(ann, 'Groceries Settings');
  await pressOn(ann, 'Sharing');
  await ann.getByLabel('Email', { exact: true }).fill(' Ben@sharing.example');
  await pressOn(ann, 'Invite');
  await waitForToast(ann, 'Invite sent to ben@sharing.example');
  await pressOn(ann, 'Edit');
  await ann.getByRole('button', { name: 'Edit', pressed: true }).waitFor();
  await expectAccessible(ann, 'people');
  await ann.keyboard.press('Escape');

  await waitForBell(ben, '1 unread');
  await bell(ben).click();
  await ben.getByText('ann@sharing.example wants to share “Groceries” with you').waitFor();
  await pressOn(ben, 'Accept');
  await waitForBell(ben, 'nothing new');
  // The notices cover the sidebar, beside their bell.
  await ben.keyboard.press('Escape');
  await pressOn(ben, 'Groceries');
  await ben.getByText('Shared by ann@sharing.example').waitFor();
  await waitToSee(ben, 'Milk');
  await expectAccessible(ben, 'shared list');

  await ben.getByRole('button', { name: 'Mark done' }).first().click();
  await waitToSee(ann, 'Milk', false);
  for (const title of ['Plums', 'Pears']) {
    await ben
      .getByRole('button', { name: /^Add task to/ })
      .first()
      .click();
    await type(ben, title);
    await ben.keyboard.press('Enter');
  }
  await waitToSee(ann, 'Plums');
  await waitToSee(ann, 'Pears');

  await pressOn(ben, 'Bread');
  await ben.getByRole('tab', { name: 'Comments' }).click();
  await ben.getByLabel('Comment', { exact: true }).click();
  await type(ben, '@ann the dark one?');
  await pressOn(ben, 'Comment');
  await ben.getByRole('tab', { name: 'Comments 1' }).waitFor();
  await expectAccessible(ben, 'shared task');
  await ben.keyboard.press('Escape');
  await waitForBell(ann, '1 unread');
  await bell(ann).click();
  await ann.getByText('ben mentioned you on “Bread”: @ann the dark one?').click();

  await pressOn(ann, 'Assigned to: Nobody');
  await ann.getByRole('button', { name: /^ben@sharing.example/ }).click();
  await ann.keyboard.press('Escape');
  await ben.goto('/#shared');
  await waitToSee(ben, 'Assigned to me');
  await bell(ben).click();
  await ben.getByText('ann assigned you “Bread”').click();
  await ben.getByRole('dialog', { name: 'Bread' }).waitFor();
  await ben.keyboard.press('Escape');

  await pressOn(ann, 'Groceries Settings');
  await pressOn(ann, 'Sharing');
  await pressOn(ann, 'Remove ben@sharing.example');
  await waitToSee(ben, 'This list isn’t shared with you, or it’s still loading.');
  await ben.goto('/#shared');
  await waitToSee(ben, 'Nothing has been shared with you yet.');
});

const rowOf = (page: Page, task: string) => page.locator('.task', { hasText: task });

/** Drags a task to a column. */
const moveTo =
  (column: string): Act =>
  (page, task) =>
    rowOf(page, task).dragTo(page.getByRole('region', { name: column, exact: true }));

/** Changes a task in its window. It is opened by key, because a press is for the task that was there just before. */
const inWindow =
  (change: (page: Page) => Promise<void>): Act =>
  async (page, task) => {
    await page.getByRole('button', { name: task, exact: true }).press('Enter');
    await change(page);
    await page.keyboard.press('Escape');
  };

const dateOn = (day: string) => inWindow((page) => page.getByLabel('Scheduled').fill(day));
const assignTo = (email: string) =>
  inWindow(async (page) => {
    await pressOn(page, 'Assigned to: Nobody');
    await page.getByRole('button', { name: new RegExp(`^${email}`) }).click();
  });
const tick: Act = (page, task) => rowOf(page, task).getByRole('button', { name: 'Mark done' }).click();

/**
 * What Ben does with a task, what Cleo does in the same moment, and what she reads if that can't hold. With the second
 * task, she has no network.
 */
const atOnce: [tasks: [online: string, offline: string], ben: Act, cleo: Act, says?: string][] = [
  [['Milk', 'Tea'], moveTo('Doing'), moveTo('Waiting'), 'It’s now in Doing.'],
  [['Bread', 'Rice'], dateOn('2030-05-01'), dateOn('2030-05-02'), 'It’s now planned for Wed May 1 2030.'],
  [['Eggs', 'Soap'], assignTo('ann@'), assignTo('ben@'), 'It’s now assigned to ann.'],
  [['Salt', 'Oil'], moveTo('Doing'), tick],
];

/** Three browsers take long on a busy machine. */
const inThreeBrowsers = { timeout: 300_000 };

test(
  'what two people choose for a task at the same time holds for everybody, or they read what holds instead',
  inThreeBrowsers,
  async () => {
    const lanes = ['To do', 'Doing', 'Waiting'].map((name, order) => ({ id: `ln-${order}`, name, order }));
    const home = makeList('Home', {
      lanes: [...lanes, { id: 'ln-done', name: 'Done', order: 3, done: true }],
    });
    const titles = atOnce.flatMap(([tasks]) => tasks);
    const tasks = titles.map((title, order) => makeTask(title, { listId: home.id, laneId: 'ln-0', order }));
    const plan = makePlan({ tasks });
    plan.lists.push(home);
    const ann = await deviceOf('ann@home.example', `/#list?q=${home.id}`, plan);
    const ben = await deviceOf('ben@home.example', '/#shared');
    const cleo = await deviceOf('cleo@home.example', '/#shared');
    await pressOn(ann, 'Home Settings');
    await pressOn(ann, 'Sharing');
    for (const address of ['ben@home.example', 'cleo@home.example']) {
      await ann.getByLabel('Email', { exact: true }).fill(address);
      await ann.getByLabel('Role', { exact: true }).selectOption('coowner');
      await pressOn(ann, 'Invite');
      await waitForToast(ann, `Invite sent to ${address}`);
    }
    await ann.keyboard.press('Escape');
    for (const page of [ben, cleo]) {
      await waitForBell(page, '1 unread');
      await bell(page).click();
      await pressOn(page, 'Accept');
      await waitForBell(page, 'nothing new');
      await page.keyboard.press('Escape');
      await page.locator('.shared-link').click();
      await waitToSee(page, 'Salt');
    }

    // What Cleo writes arrives just after what Ben writes.
    let isBenDone: Promise<unknown> | undefined;
    await cleo.route('**/shared_records?*', async (route) => {
      await isBenDone;
      await route.continue();
    });
    for (const isOffline of [false, true]) {
      for (const [titles, one, other, says] of atOnce) {
        const task = titles[isOffline ? 1 : 0];
        const isWritten = ben.waitForResponse(
          (answer) => answer.request().method() === 'PATCH' && answer.url().includes('shared_records'),
        );
        isBenDone = isOffline ? undefined : isWritten;
        await cleo.context().setOffline(isOffline);
        await other(cleo, task);
        await one(ben, task);
        await isWritten;
        await cleo.context().setOffline(false);
        if (!says) continue;
        await waitForToast(cleo, `ben has changed “${task}” too. ${says}`);
        // The next message waits until this one is gone.
        await cleo.locator('.toast').evaluate((toast) => toast.remove());
      }
    }
    const openTasks = async (page: Page) => {
      await page.evaluate(() => dispatchEvent(new Event('focus')));
      const columns = page.locator('.bcol').filter({ has: page.locator('.task:not(.done)') });
      return columns.evaluateAll((all) =>
        all.map((column) => [
          column.ariaLabel,
          ...[...column.querySelectorAll('.task:not(.done) .title')].map((title) => title.textContent),
        ]),
      );
    };
    for (const page of [ann, ben, cleo]) {
      await expect
        .poll(() => openTasks(page), { interval: 1_000 })
        .toEqual([
          ['To do', 'Bread', 'Rice', 'Eggs', 'Soap'],
          ['Doing', 'Milk', 'Tea'],
        ]);
    }
  },
);
