import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { reminderDefaults } from '#plan/document/plan-constants.ts';
import type { Task } from '#plan/document/task-types.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { signedIn } from './kit/account.ts';
import type { MadeUpPhone } from './kit/phone-bridge.ts';
import { makePlan, makeTask } from './kit/plans.ts';
import { visit, waitForAccount } from './kit/visit.ts';

declare const madeUpPhone: MadeUpPhone;
declare const orvane: { store: PlanStore };

/** The stored data of a new person who wants reminders and has a few tasks. */
async function remindedOf(email: string, ...tasks: Task[]): Promise<Record<string, string>> {
  const settings = {
    betaNoticeSeen: true,
    timeZone: 'UTC',
    reminders: { ...reminderDefaults, enabled: true },
  };
  const plan = makePlan({ settings, tasks });
  return { ...(await signedIn(email)), 'orvane.data.v1': JSON.stringify(plan) };
}

const stampNow = () => new Date().toISOString().slice(0, 16);

test('only one of two tabs shows a reminder, even if both check at the same moment', async () => {
  const first = await visit('/#tasks', { stored: await remindedOf('tabs@example.org') });
  const second = await first.context().newPage();
  await second.goto('/#tasks');
  const tabs = [first, second];
  for (const tab of tabs) await expect.poll(() => tab.evaluate(() => 'orvane' in globalThis)).toBe(true);
  const cards = () => Promise.all(tabs.map((tab) => tab.locator('.rc-card').count()));
  for (const title of ['Milk', 'Bread', 'Eggs']) {
    await first.evaluate(
      ([name = '', remindAt = '']) => void orvane.store.addTask(name, { remindAt }),
      [title, stampNow()],
    );
    await second.getByRole('main').getByText(title).waitFor();
    await Promise.all(tabs.map((tab) => tab.evaluate(() => void dispatchEvent(new Event('focus')))));
    const marks = (tab: Page) => tab.evaluate(() => Object.keys(orvane.store.data.notified).length);
    const shown = ['Milk', 'Bread', 'Eggs'].indexOf(title) + 1;
    await expect.poll(() => Promise.all(tabs.map(marks))).toEqual([shown, shown]);
    expect((await cards()).reduce((sum, count) => sum + count)).toBe(shown);
  }
});

test('a press on the phone while the application is closed changes the plan on every device', async () => {
  const stored = await remindedOf(
    'phone@example.org',
    makeTask('Water the ferns', { remindAt: '2100-01-01T09:00' }),
  );
  const page = await visit('/#tasks', { stored, onPhone: true });
  await page.getByRole('main').getByText('Water the ferns').waitFor();
  await page.evaluate(() => {
    const remindAt = new Date(Date.now() + 3_600_000).toISOString().slice(0, 16);
    orvane.store.updateTask('t-water-the-ferns', { remindAt });
  });
  const phone = () => page.evaluate(() => ({ alarms: madeUpPhone.alarms, relay: madeUpPhone.relay }));
  await expect
    .poll(async () => (await phone()).alarms.map(({ title }) => title))
    .toEqual(['Water the ferns']);
  await expect.poll(async () => (await phone()).relay?.token.length).toBeGreaterThan(20);
  await waitForAccount(page);
  const { relay } = await phone();
  await page.close();

  const pressDone = async (id: string) => {
    const answer = await fetch(`${relay?.url}/rest/v1/rpc/record_reminder_press`, {
      method: 'POST',
      headers: { apikey: relay?.anonKey ?? '', 'content-type': 'application/json' },
      body: JSON.stringify({
        p_token: relay?.token,
        p_action: 'done',
        p_kind: 'task',
        p_object_id: id,
        p_pressed_at: new Date().toISOString(),
      }),
    });
    expect(answer.ok).toBe(true);
  };
  await pressDone('t-water-the-ferns');

  const again = await page.context().newPage();
  await again.goto('/#tasks');
  const statuses = (tab: Page) =>
    tab.evaluate(() =>
      'orvane' in globalThis ? orvane.store.data.tasks.map(({ status }) => status) : undefined,
    );
  await expect.poll(() => statuses(again)).toEqual(['done']);
  await waitForAccount(again);
  const computer = await visit('/#tasks', { stored });
  await expect.poll(() => statuses(computer)).toEqual(['done']);
  await waitForAccount(computer);

  // A computer that is open learns of the press, too, even if it doesn't have the task yet.
  const id = await again.evaluate(() => orvane.store.addTask('Feed the cat').id);
  await waitForAccount(again);
  await again.close();
  await pressDone(id);
  await computer.evaluate(() => void document.dispatchEvent(new Event('visibilitychange')));
  await expect.poll(() => statuses(computer)).toEqual(['done', 'done']);
});
