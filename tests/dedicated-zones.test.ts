import { expect, test } from 'vitest';
import { signedIn } from './kit/account.ts';
import { pressOn, visit } from './kit/visit.ts';

// A Monday morning. In Berlin, the clocks are set forward at the end of this week.
const monday = new Date('2026-03-23T08:00:00+01:00');

test('evenings can be kept free and mornings reserved for work, also after a reload and when the clocks change', async () => {
  const page = await visit('/', {
    stored: await signedIn('ines@example.org'),
    viewport: { width: 1440, height: 900 },
    timezoneId: 'Europe/Berlin',
  });
  await page.clock.install({ time: monday });
  await page.goto('/#calendar');
  const editor = page.getByRole('dialog');

  await pressOn(page, 'Show the zones');
  await page.getByText('Do not schedule').hover();
  await pressOn(page, 'Do not schedule Settings');
  await editor.getByLabel('Start').fill('17:00');
  await pressOn(page, 'Save');

  await pressOn(page, '+ Dedicated zone');
  await page.keyboard.type('Writing');
  await pressOn(page, 'Every day');
  await pressOn(page, 'Link to this zone');
  await editor.getByRole('button', { name: /^Inbox/ }).click();
  await page.keyboard.press('Escape');
  await pressOn(page, 'Save');

  await page.keyboard.press('t');
  await page.getByRole('dialog', { name: 'New task' }).waitFor();
  await page.keyboard.type('Chapter one');
  await page.keyboard.press('Enter');
  await page
    .getByRole('button', { name: /^Writing · dedicated zone/ })
    .first()
    .click();
  await pressOn(page, 'Fill with tasks');
  const chapter = page.locator('.tg-task', { hasText: 'Chapter one' });
  const inTheMorning = /^Chapter one(9|10)(:30)? AM$/;
  await expect.poll(() => chapter.textContent()).toMatch(inTheMorning);

  await page.reload();
  await expect.poll(() => chapter.textContent()).toMatch(inTheMorning);
  const titles = () =>
    page.locator('.zone-band').evaluateAll((bands) => bands.map((band) => (band as HTMLElement).title));
  const week = [
    'Do not schedule · 12 AM–7 AM',
    'Do not schedule · 5 PM–12 AM',
    // It is above the others, so that its name can be pressed.
    'Writing · dedicated zone · 9 AM–11 AM',
  ];
  expect(await titles()).toEqual(Array.from({ length: 7 }, () => week).flat());
});
