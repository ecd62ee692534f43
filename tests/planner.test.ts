import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { signedIn } from './kit/account.ts';
import { makeHabit, makePlan, makeTask } from './kit/plans.ts';
import {
  boxOf,
  dragTo,
  expectAccessible,
  phoneDevice,
  pressOn,
  type,
  visit,
  waitForToast,
} from './kit/visit.ts';

// A Tuesday and the following day.
const [today, tomorrow] = ['2026-03-24', '2026-03-25'];

/** Opens the planner in the evening, with two unfinished tasks of that day. */
async function openPlanner(device: object, email: string): Promise<Page> {
  const plan = makePlan({
    tasks: [
      makeTask('Call Mara', { scheduledFor: today, createdAt: `${today}T08:00:00Z` }),
      makeTask('Write the offer', { scheduledFor: today, createdAt: `${today}T08:00:00Z`, order: 1 }),
    ],
    habits: [makeHabit('Stretch')],
    settings: { betaNoticeSeen: true, calendarInviteSeen: true, timeZone: 'Europe/Berlin' },
  });
  const page = await visit('/#planner', {
    stored: { ...(await signedIn(email)), 'orvane.data.v1': JSON.stringify(plan) },
    reducedMotion: 'reduce',
    timezoneId: 'Europe/Berlin',
    ...device,
  });
  await page.clock.setFixedTime(`${today}T19:00:00Z`);
  await page.reload();
  return page;
}

test('a person can plan the next day from unfinished tasks, leave in between, and find it planned', async () => {
  const page = await openPlanner({ viewport: { width: 1440, height: 900 } }, 'planner@orvane.test');
  await page.getByRole('tab', { name: 'Tomorrow' }).click();
  const planned = page.getByRole('region', { name: 'Planned for Tomorrow' });
  const rows = () => planned.locator('.planned-task-text').allTextContents();

  await pressOn(page, 'Move all to Wed');
  await waitForToast(page, 'Moved 2 tasks to Wednesday');
  await pressOn(page, 'Undo');
  await expect.poll(rows).toEqual([]);
  await pressOn(page, 'Move all to Wed');
  await dragTo(
    page,
    planned.getByRole('button', { name: 'Call Mara', exact: true }),
    page.getByRole('group', { name: 'Wednesday Mar 25th' }),
  );
  await expect.poll(rows).toEqual(['Write the offerNo time · Inbox', 'Call Mara6 AM–6:30 AM · Inbox']);

  await page.reload();
  await page.getByRole('tab', { name: 'Tomorrow' }).click();
  await expect.poll(rows).toEqual(['Write the offerNo time · Inbox', 'Call Mara6 AM–6:30 AM · Inbox']);
  await pressOn(page, 'Auto-schedule');
  await waitForToast(page, 'Placed 1 task');
  await pressOn(page, 'Undo');
  await pressOn(page, 'Move Write the offer');
  await pressOn(page, 'More');
  await expectAccessible(page);
  await planned.getByRole('button', { name: 'Someday' }).click();
  await waitForToast(page, 'Moved to Someday');
  await expect.poll(rows).toEqual(['Call Mara6 AM–6:30 AM · Inbox']);
  await page.keyboard.press('t');
  await page.getByRole('dialog', { name: 'New task' }).waitFor();
  await type(page, 'Pack tomorrow');
  await page.keyboard.press('Enter');
  await expect.poll(rows).toEqual(['PackNo time · Inbox', 'Call Mara6 AM–6:30 AM · Inbox']);
  await pressOn(page, 'Finish');
  await page.getByRole('dialog').getByRole('button', { name: 'Go to Today' }).click();

  await page.clock.setFixedTime(`${tomorrow}T06:00:00Z`);
  await page.goto('/#planner');
  await page.reload();
  await page.getByRole('button', { name: 'Planned ✓' }).waitFor();
});

test('on a phone, a day is planned by touch, step by step', async () => {
  const page = await openPlanner(phoneDevice, 'phone-planner@orvane.test');
  const step = () => page.locator('[aria-current="step"]').textContent();
  await page.getByLabel('Plan for').selectOption({ label: 'Tomorrow · Wed Mar 25' });
  await page.getByRole('button', { name: 'Next ›' }).tap();
  await page.getByRole('button', { name: 'When instead?' }).first().tap();
  await expectAccessible(page, 'the choice of tasks');
  await page.getByRole('button', { name: '+ Tomorrow' }).first().tap();
  await waitForToast(page, 'Moved to Wed Mar 25');
  await page.reload();

  await page.getByLabel('Plan for').selectOption({ label: 'Tomorrow · Wed Mar 25' });
  await page.getByRole('button', { name: 'Schedule' }).tap();
  await page.getByRole('button', { name: 'Call Mara' }).tap();
  await expectAccessible(page, 'the choice of times');
  await page.getByRole('button', { name: 'At 8 AM' }).tap();
  await waitForToast(page, 'At 8 AM');
  await page.getByRole('button', { name: '8 AM Call Mara' }).waitFor();
  await page.getByRole('button', { name: 'Undo' }).tap();
  await page.getByText('Not scheduled yet · 2').waitFor();
  await page.getByRole('button', { name: 'Finish ›' }).tap();
  await page.getByRole('button', { name: 'Stay here' }).tap();
  await page.getByRole('button', { name: 'Go to Today' }).tap();

  // A finished plan can still be changed.
  await page.goto('/#planner');
  await expect.poll(step).toBe('2Tasks');
});

test('the calendar stays under a task that is dragged to its lower edge, and shows the evening', async () => {
  const page = await visit('/?demo#planner?q=today', { viewport: { width: 1280, height: 800 } });
  const hours = page.locator('main .tg-scroll');
  const { x, y, width, height } = await boxOf(hours);
  await page.getByRole('button', { name: 'Walk after dinner', exact: true }).hover();
  await page.mouse.down();
  await page.mouse.move(x + width / 2, y + height - 15, { steps: 10 });
  const hidden = () => hours.evaluate((it) => Math.round(it.scrollHeight - it.clientHeight - it.scrollTop));
  await expect.poll(hidden).toBe(0);
  // The browser would go on with the page around the calendar.
  await page.waitForTimeout(500);
  expect((await boxOf(hours)).y).toBe(y);
  await page.mouse.move(x + width / 2, y + height / 2, { steps: 5 });
  await page.mouse.up();
  await hours.getByText('Walk after dinner', { exact: true }).waitFor();
});
