import { expect, onTestFinished, test, vi } from 'vitest';
import type { ReminderOccurrence } from '#plan/reminders/reminder-occurrence.ts';
import {
  askNotificationPermission,
  blockedNotificationsText,
  permissionNote,
  showSystemNotification,
} from './notifications.ts';

// The page only requests its service worker once. Here, this fails.
vi.spyOn(navigator.serviceWorker, 'register').mockRejectedValue(new Error('blocked'));

const occurrence = {
  key: 'task:t:2026-04-16',
  kind: 'task',
  title: 'Milk',
  body: 'Now, 9 AM',
  url: '#today',
} as ReminderOccurrence;

function withNotifications(permission: NotificationPermission) {
  const pageNotification = vi.fn();
  vi.stubGlobal(
    'Notification',
    Object.assign(pageNotification, { permission, requestPermission: vi.fn(async () => 'granted') }),
  );
  onTestFinished(() => {
    vi.unstubAllGlobals();
  });
  return pageNotification;
}

const handlers = () => ({ remind: vi.fn(), toast: vi.fn(), open: vi.fn() });

test('without a service worker the page itself shows a notification, and tapping it opens the reminder', async () => {
  const pageNotification = withNotifications('granted');
  const shown = { close: vi.fn(), onclick: () => {} };
  pageNotification.mockImplementation(function notify() {
    return shown;
  });
  const { remind, toast, open } = handlers();
  await showSystemNotification(occurrence, { remind, toast, open });
  expect(pageNotification).toHaveBeenCalledWith('Milk', expect.objectContaining({ tag: occurrence.key }));
  shown.onclick();
  expect([open.mock.calls, shown.close.mock.calls.length, remind.mock.calls]).toEqual([
    [[occurrence]],
    1,
    [],
  ]);
});

test('if the page can’t show notifications either, it shows a card', async () => {
  const pageNotification = withNotifications('granted');
  pageNotification.mockImplementation(function refuse() {
    throw new TypeError('Illegal constructor');
  });
  const { remind, toast, open } = handlers();
  await showSystemNotification(occurrence, { remind, toast, open });
  expect(remind).toHaveBeenCalledWith(occurrence);
});

test('the person is only asked if they haven’t answered yet', async () => {
  withNotifications('default');
  expect(await askNotificationPermission()).toBe('granted');
  withNotifications('denied');
  expect(await askNotificationPermission()).toBe('denied');
  withNotifications('default');
  vi.mocked(Notification.requestPermission).mockRejectedValue(new Error('no'));
  expect(await askNotificationPermission()).toBe('denied');
});

test('the text below the switch only mentions actual problems', async () => {
  expect(
    (['default', 'denied', 'granted', 'unsupported'] as const).map((word) => permissionNote(word, true)),
  ).toEqual(['Not allowed yet', blockedNotificationsText, '', 'Not supported in this browser']);
  expect(permissionNote('denied', false)).toBe('');
});
