import { ChangeSignal, noteRead } from '#foundation/reads.ts';
import type { ReminderOccurrence } from '#plan/reminders/reminder-rules.ts';
import { keepForBell } from './missed-reminders.ts';
import { registerServiceWorker } from './service-worker.ts';

/** Whether the browser lets the page notify; "unsupported" where it has no notifications. */
export type NotifyPermission = NotificationPermission | 'unsupported';

/** What reminders ask of the person's account. */
interface ReminderAccount {
  /** Syncs the plan now; never fails. */
  run(): Promise<unknown>;
  accessToken(): Promise<string | null | undefined>;
}

/** What the page does with a reminder that it shows itself. */
export interface ReminderHandlers {
  /** Shows a toast; `onUnanswered` is called when it goes without a press. */
  toast: (text: string, label: string, action: () => void, onUnanswered: () => void) => void;
  /** Shows the card of a task's reminder. */
  remind?: (occurrence: ReminderOccurrence) => void;
  /** Leads to what a reminder is about. */
  open: (occurrence: ReminderOccurrence) => void;
  /** Through it other devices tell what they have shown, and are told what is settled. */
  account?: ReminderAccount | undefined;
}

const icon = '/android-chrome-192.png';
const badge = '/notification-badge.png';

/** What helps a person whose browser blocks notifications. */
export const blockedNotificationsText =
  'Blocked by your browser. To allow: click the icon left of the address, set Notifications to Allow, then reload.';

/** What the person has answered when they were asked for notifications, by the browser or by the phone. */
export const permissionAnswers = new ChangeSignal();

export function webNotificationPermission(): NotifyPermission {
  noteRead(permissionAnswers);
  return 'Notification' in globalThis ? Notification.permission : 'unsupported';
}

/** Asks the person for notifications unless they have answered before. */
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

/** What stands under the switch for notifications. */
export function permissionNote(permission: NotifyPermission, remindersOn: boolean): string {
  return remindersOn ? permissionNotes[permission] : '';
}

/** Shows a reminder as a toast that leads to what it is about. Unless that is pressed, the reminder waits under the bell. */
export function showReminderToast(occurrence: ReminderOccurrence, { toast, open }: ReminderHandlers): void {
  toast(
    `${occurrence.title} — ${occurrence.body}`,
    'Open',
    () => open(occurrence),
    () => keepForBell(occurrence),
  );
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
    notification.close();
  };
}

/**
 * Notifies the person outside the page: through the service worker, which a tap reaches even when the page is gone,
 * else from the page itself. Where neither is possible, the page shows a toast.
 */
export async function showSystemNotification(
  occurrence: ReminderOccurrence,
  handlers: ReminderHandlers,
): Promise<void> {
  try {
    if (await notifyByWorker(occurrence)) return;
  } catch {
    // A worker that is not running yet refuses; the page can still notify.
  }
  try {
    notifyByPage(occurrence, handlers.open);
  } catch {
    showReminderToast(occurrence, handlers);
  }
}

/** Shows what a reminder looks like, and tells "sent", or why it could not. */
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
  await showSystemNotification(sample, { toast: () => {}, open: () => {} });
  return 'sent';
}
