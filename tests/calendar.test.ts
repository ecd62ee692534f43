import { expect, test } from 'vitest';
import { signedIn } from './kit/account.ts';
import { column, dragToTime, placeOf, shownOn } from './kit/grid.ts';
import { makePlan, makeTask } from './kit/plans.ts';
import { phoneDevice, type, visit } from './kit/visit.ts';

const wednesday = 'Wednesday Mar 25th';
const thursday = 'Thursday Mar 26th';
const friday = 'Friday Mar 27th';
const sunday = 'Sunday Mar 29th';

test('a planned week stays the same when the clocks change, and in another time zone', async () => {
  const plan = makePlan({
    tasks: [makeTask('Write the offer')],
    settings: { betaNoticeSeen: true, calendarInviteSeen: true, timeZone: 'Europe/Berlin' },
  });
  const page = await visit('/#calendar', {
    stored: { ...(await signedIn('week@orvane.test')), 'orvane.data.v1': JSON.stringify(plan) },
    timezoneId: 'America/New_York',
    reducedMotion: 'reduce',
    viewport: { width: 1440, height: 1200 },
  });
  // In Berlin, the clocks change on the Sunday of this week.
  await page.clock.setFixedTime('2026-03-24T13:00:00Z');
  await page.reload();

  // Selected text must not be dragged along.
  await page.keyboard.press('Control+A');
  await page.mouse.move(...(await placeOf(page, thursday, 10)));
  await dragToTime(page, thursday, 11.4);
  await type(page, 'Meet Mara');
  await page.keyboard.press('Enter');
  await expect.poll(() => shownOn(page, thursday)).toEqual(['Meet Mara10 AM–11:30 AM']);

  await page.mouse.click(...(await placeOf(page, wednesday, 9)));
  await type(page, 'Stand-up every day');
  await page.keyboard.press('Enter');
  // A repeating event is created in a separate window.
  await page.getByRole('button', { name: 'Save' }).click();
  await expect.poll(() => shownOn(page, sunday)).toEqual(['Stand-up9 AM–10 AM']);
  await page.mouse.move(...(await placeOf(page, friday, 9.1)));
  await dragToTime(page, friday, 14.1);
  await page.getByRole('button', { name: 'OK' }).click();

  await page.locator('.task', { hasText: 'Write the offer' }).hover();
  await dragToTime(page, sunday, 15);
  const offer = column(page, sunday).getByRole('button', { name: 'Write the offer 3 PM' });
  await offer.focus();
  await page.keyboard.press('Alt+ArrowDown');

  const days = [wednesday, thursday, friday, sunday];
  const week = () => Promise.all(days.map((day) => shownOn(page, day)));
  const planned = [
    ['Stand-up9 AM–10 AM'],
    ['Stand-up9 AM–10 AM', 'Meet Mara10 AM–11:30 AM'],
    ['Stand-up2 PM–3 PM'],
    ['Stand-up9 AM–10 AM', 'Write the offer3:30 PM'],
  ];
  await expect.poll(week).toEqual(planned);
  await page.reload();
  await expect.poll(week).toEqual(planned);
});

test('the hours keep their place when the all-day row is folded', async () => {
  const page = await visit('/?demo#calendar', { viewport: { width: 1280, height: 800 } });
  const fold = page.getByRole('button', { name: /all-day event/ });
  await fold.waitFor();
  const scrolled = (to?: number) =>
    page.locator('main').evaluate((main, top) => {
      if (top !== undefined) main.scrollTop = top;
      return main.scrollTop;
    }, to);
  await scrolled(100);
  await fold.click();
  await page.getByRole('button', { name: /all-day event/, expanded: false }).waitFor();
  await page.waitForTimeout(200);
  expect(await scrolled()).toBe(100);
});

test('a moving finger scrolls the day, and one that rests first drags items', async () => {
  const tasks = [makeTask('Call Tom', { scheduledFor: '2026-03-24', scheduledStart: '14:00' })];
  const plan = makePlan({
    tasks,
    settings: { betaNoticeSeen: true, calendarInviteSeen: true, timeZone: 'Europe/Berlin' },
  });
  const page = await visit('/#calendar', {
    stored: { ...(await signedIn('finger@orvane.test')), 'orvane.data.v1': JSON.stringify(plan) },
    reducedMotion: 'reduce',
    ...phoneDevice,
  });
  await page.clock.setFixedTime('2026-03-24T13:00:00Z');
  await page.reload();
  // Locators would listen to touches themselves, and let a drag begin that the page has not asked for.
  const call = () =>
    page.evaluate(() => {
      const task = document.querySelector('.tg-task');
      task?.scrollIntoView({ block: 'center' });
      const { x = 0, y = 0 } = task?.getBoundingClientRect() ?? {};
      return { x: x + 150, y: y + 8, text: task?.textContent, isLifted: task?.matches('.is-lifted') };
    });
  const scrolled = () => page.evaluate(() => document.documentElement.scrollTop);
  const finger = await page.context().newCDPSession(page);
  const tell = (type: 'touchStart' | 'touchMove' | 'touchEnd', touchPoints: { x: number; y: number }[]) =>
    finger.send('Input.dispatchTouchEvent', { type, touchPoints });

  /** Moves a finger upwards from the task, either after resting there or immediately. */
  const draw = async (rests: boolean, height: number) => {
    const { x, y } = await call();
    await tell('touchStart', [{ x, y }]);
    if (rests) await expect.poll(async () => (await call()).isLifted).toBe(true);
    for (const part of [0.25, 0.5, 0.75, 1]) await tell('touchMove', [{ x, y: y - height * part }]);
    await tell('touchEnd', []);
  };
  await expect.poll(async () => (await call()).text).toContain('Call Tom');
  const before = await scrolled();
  await draw(false, 80);
  let last = before;
  const goesOn = async () => {
    const at = last;
    last = await scrolled();
    return last !== at || last === before;
  };
  await expect.poll(goesOn, { interval: 200 }).toBe(false);
  expect((await call()).text).toContain('2 PM');
  await draw(true, 92);
  await expect.poll(async () => (await call()).text).toContain('12 PM');
});
