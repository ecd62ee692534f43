import { beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { drawNow } from '#foundation/ui/redraw.ts';
import { showLightToast } from '#foundation/ui/toasts.ts';
import { makeTask } from '#kit/plans.ts';
import { press } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import type { RepeatRule, Task } from '#plan/document/task-types.ts';
import { offerReminders } from './start/reminders-offer.ts';
import { askAboutTimeZone } from './start/time-zone-question.ts';
import { trackVisualViewport } from './viewport.ts';

const question = () => document.querySelector('.zone-ask');

function askWith(planZone: string, deviceZone: string) {
  const options = new Intl.DateTimeFormat().resolvedOptions();
  vi.spyOn(Intl.DateTimeFormat.prototype, 'resolvedOptions').mockReturnValue({
    ...options,
    timeZone: deviceZone,
  });
  const store = makeStore({ settings: { timeZone: planZone } });
  askAboutTimeZone(store);
  return store;
}

beforeEach(() => {
  localStorage.clear();
  document.body.replaceChildren();
});

test('a person who travels is asked which time zone the plan should have, until they keep it', async () => {
  askWith('Europe/Paris', 'Europe/Berlin');
  expect(question()).toBeNull();

  const moved = askWith('America/New_York', 'Europe/London');
  expect(question()?.textContent).toContain('This device is on London time; Orvane is using New York time.');
  await page.getByRole('button', { name: 'Use London' }).click();
  expect([moved.data.settings.timeZone, question()]).toEqual(['Europe/London', null]);

  // Another device has set the zone before anybody answered here.
  const set = askWith('Australia/Sydney', 'Europe/London');
  expect(question()).not.toBeNull();
  set.updateSettings({ timeZone: 'Europe/London' });
  drawNow();
  expect(question()).toBeNull();

  // Another device was in New York since then.
  const kept = askWith('America/New_York', 'Europe/London');
  press('Keep New York');
  askWith('America/New_York', 'Europe/London');
  expect([kept.data.settings.timeZone, question()]).toEqual(['America/New_York', null]);
});

test('the question about the time zone comes again after a message that has replaced it', async () => {
  askWith('America/New_York', 'Europe/London');
  showLightToast('Task added', 100);
  expect(question()).toBeNull();
  await expect.poll(question).not.toBeNull();
  press('Keep New York');
  showLightToast('Task added', 100);
  await new Promise((done) => setTimeout(done, 1_200));
  expect(question()).toBeNull();
});

test('whoever adds something that is to ring while reminders are off is told so once, after all other messages', async () => {
  const repeat: RepeatRule = { unit: 'day', n: 1, from: 'scheduled' };
  const daily = makeTask('Daily', { scheduledFor: '2030-01-01', scheduledStart: '09:00', repeat });
  const store = makeStore({ tasks: [daily] });
  offerReminders(store);
  // Screen readers are told the same with its buttons.
  const offer = page.getByText('Reminders are off: nothing will ring.', { exact: true });
  const add = (title: string, fields: Partial<Task>) => {
    store.addTask(title, fields);
    // The message that the task was added comes after the change itself.
    showLightToast(`${title} added`, 300);
  };
  add('Milk', {});
  // Its next occurrence is nothing new.
  store.toggleTaskDone('t-daily');
  await new Promise((done) => setTimeout(done, 1_500));
  expect(offer.query()).toBeNull();
  add('Iron tablet', { scheduledFor: '2030-01-01', scheduledStart: '09:00' });
  expect(offer.query()).toBeNull();
  await expect.element(offer).toBeVisible();

  press('Turn on');
  expect(store.data.settings.reminders?.enabled).toBe(true);
  store.setReminders({ enabled: false });
  add('Antibiotic', { remindAt: '2030-01-01T09:00' });
  await new Promise((done) => setTimeout(done, 1_500));
  expect(offer.query()).toBeNull();
});

test("style sheets get the height of the keyboard, and a zoom doesn't count as one", () => {
  const viewport = window.visualViewport;
  if (!viewport) throw new Error('no visual viewport');
  const height = vi.spyOn(viewport, 'height', 'get').mockReturnValue(innerHeight - 300);
  trackVisualViewport();
  const { style, classList } = document.documentElement;
  const shown = () => [style.getPropertyValue('--kb'), classList.contains('kb-open')];
  expect(shown()).toEqual(['300px', true]);

  vi.spyOn(viewport, 'scale', 'get').mockReturnValue(2);
  height.mockReturnValue(innerHeight / 2);
  viewport.dispatchEvent(new Event('resize'));
  expect([...shown(), style.getPropertyValue('--vvt')]).toEqual(['0px', false, '0px']);
});
