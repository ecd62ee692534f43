import type { Page } from 'playwright';
import { expect, inject, test } from 'vitest';
import { signedIn } from './kit/account.ts';
import { makeTask } from './kit/plans.ts';
import { expectAccessible, pressOn, visit, waitForAccount, waitForToast } from './kit/visit.ts';

/** Changes a record in the way an AI app does with its key. */
async function changeAs(key: string, record: object): Promise<number> {
  const body = JSON.stringify({ key, kind: 'task', record });
  const headers = { 'content-type': 'application/json' };
  const address = new URL('/stand-in/ai-app', inject('address'));
  return (await fetch(address, { method: 'POST', headers, body })).status;
}

const settings = '/#settings?q=connections';

const accessOf = (page: Page) => page.getByRole('combobox', { name: 'What Sample AI app can do' });

test('an AI app can be connected, its change can be undone, and it can be disconnected', async () => {
  const page = await visit('/stand-in/ai-app', { stored: await signedIn('ada@apps.example') });
  await pressOn(page, 'Connect with Orvane');
  const sheet = page.getByRole('dialog', { name: 'Let Sample AI app use your Orvane?' });
  await sheet.getByRole('radio', { name: /^Read and create/ }).check();
  // The button is enabled only after the person has had time to read the question.
  await sheet.getByRole('button', { name: 'Connect Sample AI app', disabled: false }).waitFor();
  await expectAccessible(page, 'consent');
  await waitForAccount(page);
  await pressOn(page, 'Connect Sample AI app');
  await page.waitForURL(/\/stand-in\/ai-app\?code=/);
  const key = new URL(page.url()).searchParams.get('code') ?? '';

  await page.goto(settings);
  await page.getByText('not used yet').waitFor();
  expect(await changeAs(key, makeTask('Water the lemons'))).toBe(200);
  expect(await changeAs(key, makeTask('Water the lemons', { title: 'Nothing' }))).toBe(403);
  await page.reload();
  await page.getByText('Added “Water the lemons”').waitFor();
  await expectAccessible(page, 'AI apps');
  await pressOn(page, 'Undo');
  await page.getByText('Undone').first().waitFor();
  const titles = () =>
    page.evaluate(() =>
      JSON.stringify(
        Reflect.get(window, 'orvane').store.data.tasks.map(({ title }: { title: string }) => title),
      ),
    );
  expect(await titles()).not.toContain('lemons');

  await accessOf(page).selectOption({ label: 'Read, create and change' });
  await waitForToast(page, 'Sample AI app: Read, create and change');
  await pressOn(page, 'Disconnect');
  await waitForToast(page, 'Sample AI app disconnected');
  expect(await changeAs(key, makeTask('Too late'))).toBe(401);
});
