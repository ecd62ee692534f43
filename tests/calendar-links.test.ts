import { expect, inject, test } from 'vitest';
import { signedIn } from './kit/account.ts';
import { expectAccessible, pressOn, visit, waitForAccount } from './kit/visit.ts';

test('a person can subscribe to a calendar, and their tasks can be read elsewhere until the link is turned off', async () => {
  const page = await visit('/#settings?q=connections', { stored: await signedIn('links@example.com') });
  await page
    .getByLabel('Calendar address')
    .fill(`${new URL(inject('address')).origin}/outside/calendars/choir.ics`);
  await pressOn(page, 'Add');
  await page.getByText('1 subscribed').waitFor();

  const all = page.getByRole('group', { name: 'All tasks' });
  await all.getByRole('button', { name: 'Get a link' }).click();
  const link = (await all.getByTitle(/\.ics$/).textContent()) ?? '';
  await expectAccessible(page);
  const read = async () => (await fetch(link)).status;
  await waitForAccount(page);
  expect(await read()).toBe(200);

  await all.getByRole('button', { name: 'Turn off' }).click();
  await page.getByRole('button', { name: 'Undo' }).waitFor();
  await page.reload();
  await expect.poll(read).toBe(404);

  await page.goto('/#calendar');
  await page.getByText('Rehearsal').first().waitFor();
});
