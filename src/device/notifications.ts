import { Trigger, track } from '#foundation/signals.ts';
import type { ReminderOccurrence } from '#plan/reminders/reminder-occurrence.ts';
import type { SyncFacts } from '#plan/sync/sync-facts.ts';
import { keepForBell, takeFromBell } from './missed-reminders.ts';
import { registerServiceWorker } from './service-worker.ts';

/** Whether the page may show notifications. "unsupported" if the browser has none. */
export type NotifyPermission = NotificationPermission | 'unsupported';

/** What reminders need from the account. */
interface ReminderAccount {
  /** Syncs the plan now. Never fails. */
  run(): Promise<unknown>;
  accessToken(): Promise<string | null | undefined>;
  readonly facts?: Pick<SyncFacts, 'lastSyncedAt' | 'clockOff'>;
}

/** What the page does with a reminder that it shows itself. */
export interface ReminderHandlers {
  /** Shows the card of a task, which stays until it is answered. */
  remind: (occurrence: ReminderOccurrence) => void;
  /** Shows a message with one button. */
  toast: (text: string, label: string, action: () => void) => void;
  /** Whether the plan can't be seen now, for example because the terms are in front of it. Reminders then wait. */
  isBehindGate?: () => boolean;
  /** Opens what a reminder is about. */
  open: (occurrence: ReminderOccurrence) => void;
  /** Used to find out which reminders other devices have shown, and to tell them which ones are no longer open. */
  account?: ReminderAccount | undefined;
}

const icon = '/android-chrome-192.png';
const badge = '/notification-badge.png';

/** Instructions for people whose browser blocks notifications. */
export const blockedNotificationsText =
  'Blocked by your browser. To allow: set Notifications to Allow for this site in the browser’s settings, then reload.';

/** Signals that the person has answered the question about notifications, in the browser or on the phone. */
export const permissionAnswers = new Trigger();

export function webNotificationPermission(): NotifyPermission {
  track(permissionAnswers);
  return 'Notification' in globalThis ? Notification.permission : 'unsupported';
}

/** Follows answers that the person gives in another tab or in the settings of the browser. */
export async function followPermission(): Promise<void> {
  try {
    const permission = await navigator.permissions.query({ name: 'notifications' });
    permission.onchange = () => permissionAnswers.note();
  } catch {
    // Some browsers don't tell.
  }
}

/** Asks the person to allow notifications, unless they have already answered. */
export async function askNotificationPermission(): Promise<NotifyPermission> {
  const permission = webNotificationPermission();
  if (permission !== 'default') return permission;
  try {
    return await Notification.requestPermission();
  } catch {
    return 'denied';
  } finally {
    permissionAnswers.note();
  }
}

const permissionNotes: Readonly<Record<NotifyPermission, string>> = {
  unsupported: 'Not supported in this browser',
  denied: blockedNotificationsText,
  granted: '',
  default: 'Not allowed yet',
};

/** The text below the switch for notifications. */
export function permissionNote(permission: NotifyPermission, remindersOn: boolean): string {
  return remindersOn ? permissionNotes[permission] : '';
}

/**
 * Shows a reminder on the page: that of a task as a card, others as a message. Whoever doesn't press the message finds
 * the reminder under the bell.
 */
export function showOnPage(occurrence: ReminderOccurrence, { remind, toast, open }: ReminderHandlers): void {
  const { key, kind, title, body } = occurrence;
  if (kind === 'task') {
    remind(occurrence);
    return;
  }
  keepForBell(occurrence);
  toast(`${title} — ${body}`, 'Open', () => {
    takeFromBell(key);
    open(occurrence);
  });
}

async function notifyByWorker({ key, title, body, url }: ReminderOccurrence): Promise<boolean> {
  const worker = await registerServiceWorker();
  if (!worker) return false;
  await worker.showNotification(title, { body, tag: key, data: { url }, icon, badge });
  return true;
}

function notifyByPage(occurrence: ReminderOccurrence, open: ReminderHandlers['open']): void {
  const { key, title, body } = occurrence;
  const notification = new Notification(title, { body, icon, tag: key, requireInteraction: false });
  notification.onclick = () => {
    window.focus();
    open(occurrence);
    takeFromBell(key);
    notification.close();
  };
}

/**
 * Shows a notification outside the page. If possible this is done by the service worker, because tapping its
 * notifications works even if the page was closed. Otherwise the page does it, or shows the reminder itself if it isn't
 * allowed to.
 */
export async function showSystemNotification(
  occurrence: ReminderOccurrence,
  handlers: ReminderHandlers,
): Promise<void> {
  try {
    if (await notifyByWorker(occurrence)) return;
  } catch {
    // A service worker that isn't running yet refuses. The page can still show the notification.
  }
  try {
    notifyByPage(occurrence, handlers.open);
  } catch {
    showOnPage(occurrence, handlers);
  }
}

/** Shows a sample reminder. Returns "sent", or the reason why it couldn't be shown. */
export async function sendTestWebNotification(): Promise<NotifyPermission | 'sent'> {
  const permission = webNotificationPermission();
  if (permission !== 'granted') return permission;
  const sample: ReminderOccurrence = {
    key: `test:${Date.now()}`,
    kind: 'task',
    objectId: 'test',
    atMinutes: 0,
    date: '',
    title: 'Orvane',
    body: 'This is what a reminder looks like.',
    url: '#today',
    fireAt: 0,
    exact: true,
  };
  await showSystemNotification(sample, { remind: () => {}, toast: () => {}, open: () => {} });
  return 'sent';
}
