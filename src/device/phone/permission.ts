import { permissionAnswers } from '#device/notifications.ts';
import { localNotificationsPlugin, type PhonePermission, remindersPlugin } from './reminders-plugin.ts';

/** What the person has said about notifications on this phone; nothing outside the phone app. */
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

/** Asks the person for notifications on this phone unless they have allowed them; whoever asks meanwhile gets that answer. */
export function requestNotificationPermission(): Promise<Answer> {
  question ??= askPerson().finally(() => {
    question = undefined;
  });
  return question;
}

const testAfterMs = 1_500;

/** Shows on the phone what a reminder looks like, and tells whether it could. */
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

/** Opens the phone's own settings for notifications; false when it can't. */
export async function openNotificationSettings(): Promise<boolean> {
  try {
    const plugin = remindersPlugin();
    await plugin?.openSettings();
    return plugin !== undefined;
  } catch {
    return false;
  }
}
