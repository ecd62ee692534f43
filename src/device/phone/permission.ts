import { permissionAnswers } from '#device/notifications.ts';
import { localNotificationsPlugin, type PhonePermission, remindersPlugin } from './reminders-plugin.ts';

/** Whether the person allows notifications on this phone. Undefined in a browser. */
export async function nativeNotificationPermission(): Promise<PhonePermission | undefined> {
  try {
    return (await localNotificationsPlugin()?.checkPermissions())?.display;
  } catch {
    return undefined;
  }
}

type Answer = 'granted' | 'denied' | 'unavailable';

async function askPerson(): Promise<Answer> {
  const permission = await nativeNotificationPermission();
  if (permission === 'granted') return 'granted';
  try {
    const answer = await localNotificationsPlugin()?.requestPermissions();
    if (!answer) return 'unavailable';
    if (answer.display !== permission) permissionAnswers.note();
    return answer.display === 'granted' ? 'granted' : 'denied';
  } catch {
    return 'unavailable';
  }
}

let question: Promise<Answer> | undefined;

/**
 * Asks the person to allow notifications on this phone, unless they already do. Simultaneous calls share the answer.
 */
export function requestNotificationPermission(): Promise<Answer> {
  question ??= askPerson().finally(() => {
    question = undefined;
  });
  return question;
}

const testAfterMs = 1_500;

/** Shows a sample reminder on the phone, and returns whether that was possible. */
export async function sendTestNotification(): Promise<'sent' | 'denied' | 'unavailable'> {
  const plugin = localNotificationsPlugin();
  const permission = await nativeNotificationPermission();
  if (!plugin || !permission) return 'unavailable';
  if (permission !== 'granted') return 'denied';
  const notification = {
    id: Date.now() % 2_000_000_000,
    title: 'Orvane',
    body: 'This is what a reminder looks like.',
    schedule: { at: new Date(Date.now() + testAfterMs), allowWhileIdle: true },
  };
  try {
    await plugin.schedule({ notifications: [notification] });
    return 'sent';
  } catch {
    return 'unavailable';
  }
}

/** Opens the phone's settings for notifications. Returns false if that isn't possible. */
export async function openNotificationSettings(): Promise<boolean> {
  try {
    const plugin = remindersPlugin();
    await plugin?.openSettings();
    return plugin !== undefined;
  } catch {
    return false;
  }
}
