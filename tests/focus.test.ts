/*
 * Starts a focus session from the address of one tab, then pauses, ends and restores it in a
 * second tab, and checks that each tab shows what was done in the other.
 */
import { expect, test } from 'vitest';
import { todayKey } from '#foundation/dates.ts';
import { signedIn } from './kit/account.ts';
import { makePlan, makeTask } from './kit/plans.ts';
import { expectAccessible, pressOn, visit } from './kit/visit.ts';

test('a focus session is in sync in all tabs, wherever it is started, paused and ended', async () => {
  const plan = makePlan({
    tasks: [makeTask('Write the letter', { scheduledFor: todayKey() })],
    settings: { betaNoticeSeen: true, calendarInviteSeen: true, plannedDays: [todayKey()] },
  });
  const stored = { ...(await signedIn('focus@example.org')), 'orvane.data.v1': JSON.stringify(plan) };
  const page = await visit('/#today?focus=t-write-the-letter', { stored });
  const focus = page.getByRole('dialog', { name: 'Focus mode' });
  await focus.getByText('Focusing on').waitFor();
  // The request for the session is gone from the address once it has started, and only the page
  // remains.
  expect(new URL(page.url()).hash).toBe('#today');
  await expectAccessible(page);

  // A tab in the same context shares the storage of the first one, including the plan and the
  // session of the account.
  const other = await page.context().newPage();
  await other.goto('/');
  const row = other.locator('main .fr');
  await row.getByText('FOCUSING').waitFor();
  await pressOn(other, 'Open');
  await pressOn(other, 'Pause');
  await focus.getByText('Paused').waitFor();

  // The browser's Back button first ends focus mode, and only then leaves the page behind it.
  await other.goBack();
  await other.getByRole('dialog').waitFor({ state: 'detached' });
  await pressOn(other, 'End');
  await focus.getByText('What’s the one thing?').waitFor();
  // Undo brings back the session that has just ended.
  await pressOn(other, 'Undo');
  await row.getByText('FOCUSING').waitFor();
});
