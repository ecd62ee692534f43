import { expect, test } from 'vitest';
import { signedIn } from './kit/account.ts';
import type { MadeUpPhone } from './kit/phone-bridge.ts';
import { makeNote, makePlan } from './kit/plans.ts';
import { type, visit } from './kit/visit.ts';

declare const madeUpPhone: MadeUpPhone;

test('widgets show the plan, and what is written on them is in the application', async () => {
  const plan = makePlan({
    settings: { betaNoticeSeen: true, timeZone: 'UTC' },
    notes: [makeNote('Shopping', { body: 'Milk' })],
  });
  const stored = { ...(await signedIn('widgets@example.org')), 'orvane.data.v1': JSON.stringify(plan) };
  const page = await visit('/#notes', { stored, onPhone: true, viewport: { width: 390, height: 844 } });
  const note = page.locator('.note-card', { hasText: 'Shopping' });
  await note.getByText('Milk').waitFor();
  await page.evaluate(() => {
    madeUpPhone.widgets = [{ id: 3, kind: 'tasks', config: '{"source":"all"}' }];
    const at = Date.now();
    madeUpPhone.noteEdits = [{ id: 'n-shopping', title: 'Shopping', body: 'Milk\nEggs', base: 'Milk', at }];
    madeUpPhone.refreshWidgets();
  });
  await note.getByText('Eggs').waitFor();

  // The plus of the list of tasks.
  await page.evaluate(() => madeUpPhone.tapWidget('new:task'));
  await page.getByRole('dialog', { name: 'New task' }).waitFor();
  await type(page, 'Bake bread');
  await page.keyboard.press('Enter');
  const shown = () => page.evaluate(() => madeUpPhone.widgetContent?.items.map(({ content }) => content));
  await expect.poll(async () => (await shown())?.join()).toContain('"title":"Bake bread"');
});
