import { expect, test } from 'vitest';
import { signedIn } from './kit/account.ts';
import type { MadeUpPhone } from './kit/phone-bridge.ts';
import { makeNote, makePlan } from './kit/plans.ts';
import { expectAccessible, pressOn, type, visit } from './kit/visit.ts';

declare const madeUpPhone: MadeUpPhone;

test('widgets show the plan, and text that is written on them appears in the application', async () => {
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

  // The plus button of the task list widget.
  await page.evaluate(() => madeUpPhone.tapWidget('new:task'));
  await page.getByRole('dialog', { name: 'New task' }).waitFor();
  await type(page, 'Bake bread');
  await page.keyboard.press('Enter');
  const shown = () => page.evaluate(() => madeUpPhone.widgetContent?.items.map(({ content }) => content));
  await expect.poll(async () => (await shown())?.join()).toContain('"title":"Bake bread"');
});

test('tapping the title of a widget opens its settings, and changes appear on the widget', async () => {
  const plan = makePlan({ settings: { betaNoticeSeen: true, timeZone: 'UTC' } });
  const stored = {
    ...(await signedIn('widget-settings@example.org')),
    'orvane.data.v1': JSON.stringify(plan),
  };
  const page = await visit('/#notes', { stored, onPhone: true, viewport: { width: 390, height: 844 } });
  await page.getByRole('heading', { name: 'Notes' }).first().waitFor();
  const open = page.locator('[aria-expanded="true"]', { hasText: /Schedule|Quick action bar/ });
  await page.evaluate(() => {
    madeUpPhone.widgets = [
      { id: 3, kind: 'schedule' },
      { id: 7, kind: 'actions', w: 372, h: 92 },
    ];
    madeUpPhone.tapWidget('widget:7');
  });
  await expect.poll(() => open.allTextContents()).toEqual(['Quick action barButtons']);
  await expectAccessible(page, 'the settings of a widget');
  // A tap on the home screen, while the settings of another widget are open.
  await page.evaluate(() => madeUpPhone.tapWidget('widget:3'));
  await expect.poll(() => open.allTextContents()).toEqual(['ScheduleOne day']);

  await page.getByRole('slider', { name: 'Background' }).press('Home');
  await pressOn(page, 'Save');
  await expect.poll(() => page.evaluate(() => madeUpPhone.wentHome)).toBe(1);
  const shown = () => page.evaluate(() => madeUpPhone.widgetContent?.items.map(({ content }) => content));
  await expect.poll(async () => (await shown())?.[0]).toContain('"opacity":0');
});
