/*
 * Tests the notification settings on the whole settings page, with stubs for the browser's
 * permission and for the phone's bridge. The tests keep two things apart: whether the person wants
 * reminders, which is stored in the plan, and whether the device permits them, which is shown as a
 * status. Permissions and alarms are answered asynchronously, so their results are waited for.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { openOnPhone } from '#kit/phone-bridge.ts';
import { makeTask } from '#kit/plans.ts';
import { openRoomPage } from '#kit/room-page.ts';
import { choose, press, toastText } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import { reminderDefaults } from '#plan/document/plan-constants.ts';
import { reminderAllowedOn } from '#plan/reminders/reminder-settings.ts';
import { renderSettingsPage } from '#settings/settings-page.ts';
import { registerPages } from '#shell/page-builders.ts';

registerPages({ settings: renderSettingsPage });

afterEach(() => vi.unstubAllGlobals());

const text = (selector: string) => document.querySelector(selector)?.textContent;

test('reminders are on once the person turns them on, and the row shows what the browser blocks', async () => {
  // The browser has refused already and refuses again when asked, so no question can change the
  // outcome.
  vi.stubGlobal('Notification', { permission: 'denied', requestPermission: async () => 'denied' });
  const store = makeStore();
  openRoomPage(store, 'settings', 'notifications');
  // The rows for the time of reminders are drawn only while reminders are on.
  expect(document.querySelector('[aria-label="Warning"]')).toBeNull();
  choose('Notifications on this device', 'On');
  // The setting becomes true despite the refusal, because it applies to all devices and the
  // refusal only to this browser.
  await vi.waitFor(() => expect(store.data.settings.reminders?.enabled).toBe(true));
  expect(toastText()).toMatch(/^Blocked by your browser/);
  expect(text('.gs-status.is-bad')).toBe(toastText());
  press('Send a test');
  await vi.waitFor(() => expect(text('.gs-test .gs-status')).toBe(toastText()));
  choose('Warning', 'At its time');
  choose('Not before', '9 AM');
  // The words chosen in the menus are stored as the numbers 0 and 9. The test doesn't touch
  // `quietAfter`, so its 21 is the default.
  expect(store.data.settings.reminders).toMatchObject({ leadMinutes: 0, quietBefore: 9, quietAfter: 21 });
});

test('reminders are on while the browser is still asking for permission', async () => {
  // This does nothing until permission is asked. Then it is replaced by the function that resolves
  // the question, so that the test decides when the person answers.
  let answer = (_permission: string) => {};
  const browser = {
    permission: 'default',
    requestPermission: () =>
      new Promise((resolve) => {
        answer = resolve;
      }),
  };
  vi.stubGlobal('Notification', browser);
  const store = makeStore();
  openRoomPage(store, 'settings', 'notifications');
  choose('Notifications on this device', 'On');
  // There is no waiting here: the setting has to be stored while the question is still open.
  expect(store.data.settings.reminders?.enabled).toBe(true);
  expect(text('.gs-status')).toBe('Not allowed yet');
  // The permission changes before the answer arrives, as in a browser, so whatever is drawn after
  // the answer finds the new value.
  browser.permission = 'granted';
  answer('granted');
  await vi.waitFor(() => expect(text('.gs-status')).toBe(''));
});

test('reminders of recaps can be switched off after test features were', () => {
  // Test features are off, but recaps are on from before. The row must still be there, or the
  // person couldn't stop them.
  const store = makeStore({
    settings: { experimental: false, reminders: { ...reminderDefaults, recaps: true } },
  });
  openRoomPage(store, 'settings', 'notifications');
  choose('Recaps at their hour', 'No');
  expect(store.data.settings.reminders?.recaps).toBe(false);
});

test('a kind of reminder can be switched off on a single device', () => {
  const store = makeStore();
  openRoomPage(store, 'settings', 'notifications');
  choose('Habits on phone', 'No');
  const allowed = (['phone', 'computer'] as const).map((device) =>
    reminderAllowedOn(store.data, 'habit', device),
  );
  // The route belongs to one device, so the computer keeps its habits.
  expect(allowed).toEqual([false, true]);
  // The watch shows what the phone sends it, so its switch is locked although only the phone's was
  // changed.
  expect(document.querySelector<HTMLSelectElement>('[aria-label="Habits on watch"]')?.disabled).toBe(true);
  expect(text('[aria-label="Where they show"] .gs-summary')).toBe('Custom');
});

test("the phone app shows why reminders don't ring, and how many it has scheduled", async () => {
  const phone = openOnPhone({ permission: 'denied', answer: 'granted' });
  // The first 16 characters of the ISO text end with the minutes. A day ahead, the reminder is
  // still to come and can be scheduled.
  const remindAt = new Date(Date.now() + 86_400_000).toISOString().slice(0, 16);
  const store = makeStore({ tasks: [makeTask('Milk', { remindAt })] });
  const page = openRoomPage(store, 'settings', 'notifications');
  choose('Notifications on this device', 'On');
  // The phone says yes when asked here, so the one task with a reminder gives one alarm.
  await vi.waitFor(() => expect(phone.alarms).toHaveLength(1));
  phone.permission = 'denied';
  phone.answer = 'denied';
  // The person visits the phone's settings and comes back.
  page.go('settings', 'time');
  page.go('settings', 'notifications');
  await vi.waitFor(() => expect(text('.gs-status.is-bad')).toBe('Blocked in Android settings'));
  press('Send a test');
  press('Check');
  const results = () =>
    [...document.querySelectorAll('.gs-test [role=status]')].map((each) => each.textContent);
  // The first text is the result of the test and the second that of the check. They come from
  // different messages, hence the different capital letter.
  const blocked = ['Blocked in Android settings', 'Blocked in Android Settings'];
  await vi.waitFor(() => expect(results()).toEqual(blocked));
  phone.answer = 'granted';
  press('Check');
  // Only the second result is looked at, since the test notification isn't sent again.
  await vi.waitFor(() => expect(results()[1]).toBe('1 set'));
});
