import '#foundation/theme.css';
import { beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { openOnPhone } from '#kit/phone-bridge.ts';
import { makeTask } from '#kit/plans.ts';
import { press, toastText } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import { reminderDefaults } from '#plan/document/plan-constants.ts';
import { listenNotificationTaps } from './notification-taps.ts';
import { startPhoneReminders } from './start-reminders.ts';
import { askForNotifications, lookAgainAtPermission } from './turn-on-notifications.ts';

beforeEach(() => localStorage.clear());

const reminders = { ...reminderDefaults, enabled: true };
const tomorrow = () => new Date(Date.now() + 86_400_000).toISOString().slice(0, 16);

test('the phone’s alarms follow the plan, and the page follows taps and presses on the phone', async () => {
  const phone = openOnPhone();
  const store = makeStore({ settings: { reminders }, tasks: [makeTask('Milk', { remindAt: tomorrow() })] });
  const route = vi.fn();
  // The tap that has opened the application is reported before anything is drawn.
  listenNotificationTaps();
  phone.tapWidget('task:t-bread');
  phone.tapWidget('task:t-milk');
  startPhoneReminders(store, route);
  expect(route.mock.calls).toEqual([['task:t-milk']]);
  const held = () => phone.alarms.map(({ title }) => title);
  await vi.waitFor(() => expect(held()).toEqual(['Milk']));

  // The phone may close a hidden page at once, so nothing must wait there.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  store.addTask('Bread', { remindAt: tomorrow() });
  const hidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(true);
  document.dispatchEvent(new Event('visibilitychange'));
  await expect.poll(() => held().sort()).toEqual(['Bread', 'Milk']);
  hidden.mockRestore();
  vi.useRealTimers();

  phone.ring(Date.now() + 2 * 86_400_000);
  phone.press('Milk', 'done');
  await vi.waitFor(() => expect(store.data.tasks.find(({ id }) => id === 't-milk')?.status).toBe('done'));
  phone.tap('Bread');
  expect(route).toHaveBeenLastCalledWith('#today');

  // As if another device had turned reminders off and on again, while nobody was asked on this one.
  Object.assign(phone, { permission: 'prompt', answer: 'granted', calls: [] });
  store.setReminders({ enabled: false });
  await vi.waitFor(() => expect(phone.calls).toContain('Reminders.pending'));
  store.setReminders({ enabled: true });
  store.addTask('Eggs', { remindAt: tomorrow() });
  await vi.waitFor(() => expect(held()).toContain('Eggs'));
});

test('people who want reminders are asked once to allow notifications, and then told what blocks them', async () => {
  await page.viewport(360, 740);
  const phone = openOnPhone({ permission: 'prompt', answer: 'denied' });
  const store = makeStore({ settings: { reminders: reminderDefaults } });
  await askForNotifications(store);
  expect(phone.permission).toBe('prompt');
  store.setReminders({ enabled: true });
  await askForNotifications(store);
  expect([phone.permission, toastText()]).toEqual(['denied', 'Notifications are off']);
  const answers = [...document.querySelectorAll('.toast button')].map((each) => each.getBoundingClientRect());
  expect(answers.filter(({ right }) => right <= innerWidth)).toHaveLength(3);
  press('Later');
  await askForNotifications(store);
  expect(toastText()).toBeUndefined();
  phone.app = { apkCommit: 'newer' };
  await askForNotifications(store);
  expect(toastText()).toBe('Notifications are off');
  // The person has allowed notifications in the phone's settings without using the link.
  phone.permission = 'granted';
  await lookAgainAtPermission(store);
  expect(toastText()).toBeUndefined();
  phone.permission = 'denied';
  await askForNotifications(store);
  press('Turn on');
  await vi.waitFor(() => expect(phone.settingsOpened).toBe(1));
  await askForNotifications(store);
  press('Turn reminders off');
  expect(store.data.settings.reminders?.enabled).toBe(false);
});
