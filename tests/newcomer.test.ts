import type { Page } from 'playwright';
import { beforeAll, expect, test } from 'vitest';
import { type FreshSite, serveFresh } from '../scripts/site.ts';
import { expectAccessible, phoneDevice, pressOn, visit, waitForAccount } from './kit/visit.ts';

// A separate copy, because the server is stopped during the tests.
let site: FreshSite;
beforeAll(async () => {
  site = await serveFresh();
  return site.close;
});

const password = 'a long enough secret 1';

/** Fills in the sign-in card and submits it. */
async function enter(page: Page, fields: Record<string, string>): Promise<void> {
  for (const [name, text] of Object.entries(fields)) await page.getByLabel(name, { exact: true }).fill(text);
  await page.keyboard.press('Enter');
}

async function signUp(page: Page, email: string): Promise<void> {
  await pressOn(page, 'Create account');
  await enter(page, { Email: email, Password: password });
  await page.getByText(`Code sent to ${email}`).waitFor();
  const outbox = await page.request.get(`/outbox.json?to=${encodeURIComponent(email)}`);
  const [{ code }] = await outbox.json();
  await enter(page, { Code: code });
  await page.getByRole('heading', { name: 'Before you start' }).waitFor();
  await expectAccessible(page);
  await page.getByRole('checkbox').check();
  await pressOn(page, 'Continue');
  await page.getByRole('heading', { name: 'Welcome to the Orvane beta' }).waitFor();
  await expectAccessible(page);
  await pressOn(page, 'Get started');
}

async function signOut(page: Page, email: string): Promise<void> {
  await pressOn(page, `${email} — your account`);
  await page.getByRole('menuitem', { name: 'Sign out' }).click();
}

test('a person can sign up and finds everything again later, while the next person on the device sees none of it', async () => {
  const page = await visit('/', { baseURL: site.address });
  const garden = page.getByRole('navigation').getByText('Garden');

  await page.getByRole('heading', { name: 'Sign in' }).waitFor();
  await expectAccessible(page);
  await signUp(page, 'ann@example.org');
  await pressOn(page, 'New view');
  await page.keyboard.type('Garden');
  await page.keyboard.press('Enter');
  await page.getByRole('heading', { name: 'Add blocks to your new view' }).waitFor();
  await page.keyboard.press('Escape');
  await garden.waitFor();
  // Immediately, so that the account doesn't have the changes yet.
  await signOut(page, 'ann@example.org');
  await pressOn(page, 'Sync now');
  await page.getByRole('heading', { name: 'Sign in' }).waitFor();

  await signUp(page, 'ben@example.org');
  await page.getByRole('button', { name: 'ben@example.org — your account' }).waitFor();
  expect(await garden.count()).toBe(0);
  await signOut(page, 'ben@example.org');

  await site.restart();
  await enter(page, { Email: 'ann@example.org', Password: password });
  await garden.waitFor();
  await page.reload();
  await garden.waitFor();
});

/** Leaves something in the memory of a page that is only gone after the page was loaded again. */
const mark = (page: Page) => page.evaluate(() => void Object.assign(window, { isMarked: true }));
const isMarked = (page: Page) => page.evaluate(() => 'isMarked' in window).catch(() => true);

test('signing out applies to every tab, and the next person is shown nothing that was typed there, added or not', async () => {
  const page = await visit('/', { baseURL: site.address });
  await signUp(page, 'dora@example.org');
  await waitForAccount(page);
  const other = await page.context().newPage();
  await other.goto('/');
  await pressOn(other, 'Create');
  await other.keyboard.type('Buy a ring');
  await page.bringToFront();
  await pressOn(page, 'Create');
  await page.keyboard.type('Party for Ben');
  await page.getByLabel('Task description or details').fill('He must not know');
  await page.keyboard.press('Escape');
  await page.getByRole('navigation').getByText('All tasks').click();
  await page.getByLabel('Add a task', { exact: true }).fill('Order a cake');
  await page.keyboard.press('Escape');
  await Promise.all([page, other].map(mark));
  await signOut(page, 'dora@example.org');
  await pressOn(page, 'Sign out anyway');
  await other.getByRole('heading', { name: 'Sign in' }).waitFor();
  await expect.poll(() => other.getByText('on this device is kept').isVisible()).toBe(false);
  expect(await other.getByText('Buy a ring').count()).toBe(0);

  await signUp(page, 'emil@example.org');
  for (const tab of [page, other]) await expect.poll(() => isMarked(tab)).toBe(false);
  await pressOn(page, 'Create');
  const sheet = page.getByRole('dialog', { name: 'New task' });
  expect(await sheet.getByLabel('Title').inputValue()).toBe('');
  await page.keyboard.press('Escape');
  await sheet.waitFor({ state: 'detached' });
  const theirs = /Buy a ring|Party for Ben|Order a cake/;
  for (const tab of [page, other]) expect(await tab.getByText(theirs).count()).toBe(0);
});

test('everything that a person creates on the first day is there after a reload, and on another device', async () => {
  const page = await visit('/', { baseURL: site.address });
  const tasksOn = (device: Page) => device.locator('.task', { hasText: 'Water the roses' });
  await signUp(page, 'cleo@example.org');
  await page.getByRole('heading', { name: 'Today', level: 1 }).waitFor();
  await expectAccessible(page);

  await pressOn(page, 'Create');
  await page.keyboard.type('Water the roses today at 18:00');
  await page.keyboard.press('Enter');
  const task = tasksOn(page);
  await task.getByRole('button', { name: 'Mark done' }).click();
  await task.getByRole('button', { name: 'Mark not done' }).waitFor();
  await page.keyboard.press('Control+z');
  await task.getByRole('button', { name: 'Mark done' }).waitFor();
  await pressOn(page, 'Find anything in Orvane');
  await page.keyboard.type('roses');
  await page.getByRole('grid').getByText('Water the roses').click();
  await page.getByRole('dialog', { name: 'Water the roses' }).waitFor();
  await expectAccessible(page);
  await page.keyboard.press('Escape');

  await pressOn(page, 'New view');
  await page.keyboard.type('Garden');
  await page.keyboard.press('Enter');
  await pressOn(page, 'Arrange');
  await page.getByRole('button', { name: '+ Add a block' }).first().click();
  await page.getByRole('button', { name: 'Feed Box — Tasks' }).click();
  await expectAccessible(page);
  await pressOn(page, 'Save');
  await task.waitFor();
  await expectAccessible(page);
  await page.reload();
  await task.waitFor();
  await waitForAccount(page);

  const phone = await visit('/', { baseURL: site.address, ...phoneDevice });
  await enter(phone, { Email: 'cleo@example.org', Password: password });
  await phone.getByRole('tab', { name: 'Tasks' }).click();
  await tasksOn(phone).waitFor();
  await expectAccessible(phone);
});

test('signing in with Google continues with the terms', async () => {
  const page = await visit('/');
  // The card has focused this field. That must not delay drawing the plan afterwards.
  await expect.poll(() => page.getByLabel('Email').evaluate((field) => field.matches(':focus'))).toBe(true);
  await pressOn(page, 'Continue with Google');
  await page.getByRole('textbox').fill('gina@example.org');
  await pressOn(page, 'Continue');
  await page.getByRole('heading', { name: 'Before you start' }).waitFor();
  expect(page.url()).not.toContain('access_token');
});
