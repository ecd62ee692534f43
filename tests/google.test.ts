/*
 * Connects an account to Google through its popup, links a list to one at Google, and follows
 * tasks in both directions. Afterwards the account is deleted, and the link that renewed its
 * access must stop working. One page and one account serve all steps, so their order matters.
 */
import type { Page } from 'playwright';
import { expect, inject, test } from 'vitest';
import { signedIn } from './kit/account.ts';
import { googleAccount } from './kit/account-at-google.ts';
import { makeList, makePlan, makeTask } from './kit/plans.ts';
import { expectAccessible, pressOn, type, visit } from './kit/visit.ts';

/** Presses a button that asks Google for access, and answers Google's question. */
async function answerGoogle(page: Page, button: string, address: string, answer: string): Promise<void> {
  // The wait for the popup starts together with the press, since a popup that opens before anybody
  // waits for it would be missed.
  const [popup] = await Promise.all([page.waitForEvent('popup'), pressOn(page, button)]);
  await popup.getByLabel('Google account').fill(address);
  await popup.getByRole('button', { name: answer }).click();
}

test('after connecting Google once, calendars and a task list are in sync on both sides', async () => {
  const [email, address] = ['google@orvane.test', 'somebody@example.com'];
  const google = googleAccount({ url: inject('address') }, address);
  await google.clear();
  await google.addTask({ title: 'Buy stamps' });
  // The title of the list at Google is read here, because the page offers its lists by title.
  const [mine] = await google.lists();
  const plan = makePlan({
    lists: [makeList('Inbox', { isInbox: true, isDefault: true, order: -1 }), makeList('Errands')],
    tasks: [makeTask('Fetch the parcel', { listId: 'l-errands' })],
    settings: { betaNoticeSeen: true, calendarInviteSeen: true },
  });
  const page = await visit('/#settings?q=connections', {
    stored: { ...(await signedIn(email)), 'orvane.data.v1': JSON.stringify(plan) },
  });

  // Access is declined first, to see that the same button can be used again afterwards.
  await answerGoogle(page, 'Connect Google Calendar', address, 'Cancel');
  await page.getByText('Google access was declined.').waitFor();
  await answerGoogle(page, 'Connect Google Calendar', address, 'Continue');
  await page.getByText('synced today').waitFor();

  await page.getByLabel('Link a list').selectOption('Errands');
  // By key, since nobody can press a button by mouse that has only just come in.
  await page.getByRole('button', { name: 'Pick a list…' }).press('Enter');
  await page.getByLabel('Google Tasks list').selectOption({ label: mine?.title ?? '' });
  // Sorted, because the order of the tasks doesn't matter here. One of them began at Google and
  // the other in the plan, so finding both shows that linking brings the lists together.
  const there = async () => (await google.tasks()).map(({ title, status }) => `${title}: ${status}`).sort();
  await expect.poll(there).toEqual(['Buy stamps: needsAction', 'Fetch the parcel: needsAction']);

  await page.getByText('Last synced today').waitFor();
  await expectAccessible(page);

  await page.goto('/#list?q=l-errands');
  await page.getByRole('button', { name: 'Mark done' }).first().click();
  // Changes to tasks are only sent when there have been no more for a while.
  await expect.poll(there, { timeout: 90_000 }).toContainEqual(expect.stringContaining('completed'));

  // The next visit uses the link that keeps the person connected. It must not outlive their account.
  const asking = page.waitForRequest('**/api/google/token');
  // A new query loads the page afresh, while a change of the hash alone would keep it running,
  // with no need to ask for a token.
  await page.goto('/?again#profile');
  const renewal = await asking;
  // The request of the page is repeated outside the browser with the same headers and body, so it
  // can still be sent after the account is gone.
  const request = { method: 'POST', headers: await renewal.allHeaders(), body: renewal.postData() };
  const useLink = async () => (await fetch(renewal.url(), request)).status;
  // The link has to work before the deletion. Otherwise the 410 at the end could have another
  // cause.
  expect(await useLink()).toBe(200);
  await pressOn(page, 'Delete account');
  await type(page, email);
  await page.keyboard.press('Enter');
  await page.getByText('Your account and everything in it are deleted.').waitFor();
  await expect.poll(useLink).toBe(410);
});
