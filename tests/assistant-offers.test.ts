import type { Page } from 'playwright';
import { expect, inject, test } from 'vitest';
import { addDays, todayKey } from '#foundation/dates.ts';
import { signedIn } from './kit/account.ts';
import { googleAccount } from './kit/account-at-google.ts';
import { makePlan } from './kit/plans.ts';
import { expectAccessible, phoneDevice, pressOn, visit, waitForToast } from './kit/visit.ts';

const offer = (page: Page, name: string) => page.getByRole('group', { name });
const allOffers = (page: Page) => page.getByRole('button', { name: /^Add all/ });
const added = (page: Page) => page.getByText('Added', { exact: true });

/** Asks for a goal. The Assistant then offers a pillar, the goal, three tasks, an event and a habit. */
async function askForGoal(page: Page): Promise<void> {
  await page.getByRole('textbox', { name: 'Message Assistant' }).fill('I want to learn to swim');
  await pressOn(page, 'Send');
  await allOffers(page).waitFor();
}

test('everything that the Assistant offers for a goal can be added with one press, and undone with another', async () => {
  const page = await visit('/#chat', { stored: await signedIn('offers@example.com') });
  await askForGoal(page);
  await expectAccessible(page, 'the cards');
  await offer(page, 'Task: Ask somebody who has done it').getByTitle('Leave this one out').press('Enter');
  await expect.poll(() => allOffers(page).textContent()).toBe('Add all (6)');
  await offer(page, 'Pillar: What I care about').getByRole('button', { name: 'Add it' }).press('Enter');
  await waitForToast(page, 'Added “What I care about”');
  // The focus continues after the card.
  await page.keyboard.press('Tab');
  await page.keyboard.press('Enter');
  await waitForToast(page, 'Added “learn to swim”');
  await page.keyboard.press('Control+z');
  await expect.poll(() => added(page).count()).toBe(1);
  await allOffers(page).press('Enter');
  await waitForToast(page, 'Added 5 suggestions');
  await expect.poll(() => added(page).count()).toBe(6);
  await expectAccessible(page, 'the cards of what was added');

  await page.goto('/#goals');
  await page.locator('.goal-line', { hasText: 'learn to swim' }).waitFor();
  await page.goto('/#chat');
  await page.keyboard.press('Control+z');
  await offer(page, 'Goal: learn to swim').getByRole('button', { name: 'Add it' }).waitFor();
  expect(await added(page).count()).toBe(1);
});

test('on a phone, adding a task also adds its goal, and the toast undoes both', async () => {
  const page = await visit('/#chat', { stored: await signedIn('offers-phone@example.com'), ...phoneDevice });
  await askForGoal(page);
  await offer(page, 'Task: Choose the first small step').getByRole('button', { name: 'Add it' }).tap();
  await waitForToast(page, 'Added “Choose the first small step”');
  // Together with the pillar that the goal belongs to.
  await expect.poll(() => added(page).count()).toBe(3);
  await page.getByRole('button', { name: 'Undo' }).tap();
  await expect.poll(() => added(page).count()).toBe(0);
  await expectAccessible(page, 'the cards on a phone');
});

test('undoing an event that the Assistant has added to a Google calendar removes it there', async () => {
  const ann = googleAccount({ url: new URL(inject('address')).origin }, 'ann.offers@example.com');
  await ann.clear();
  await ann.addEvent({
    summary: 'Breakfast',
    start: { date: todayKey() },
    end: { date: addDays(todayKey(), 1) },
  });
  const { link: googleLink } = await ann.allowOrvane();
  const plan = makePlan({ settings: { betaNoticeSeen: true, calendarInviteSeen: true, googleLink } });
  const page = await visit('/#calendar', {
    stored: { ...(await signedIn('offers-google@example.com')), 'orvane.data.v1': JSON.stringify(plan) },
  });
  const titles = async () =>
    (await ann.events()).filter(({ status }) => status !== 'cancelled').map(({ summary }) => summary);
  await page.getByText('Breakfast').first().waitFor();
  await page.goto('/#chat');
  await page
    .getByRole('textbox', { name: 'Message Assistant' })
    .fill('An appointment with Ben tomorrow at 14:00');
  await pressOn(page, 'Send');
  const card = offer(page, 'Event: With Ben');
  await card.getByRole('button', { name: 'Add it' }).click();
  await expect.poll(titles).toEqual(['Breakfast', 'With Ben']);
  await page.getByRole('button', { name: 'Undo' }).click();
  await expect.poll(titles).toEqual(['Breakfast']);
  await card.getByRole('button', { name: 'Add it' }).waitFor();
});
