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
  await pressOn(ben, 'Everything shared with you');
  await waitToSee(ben, 'Nothing has been shared with you yet.');
});
