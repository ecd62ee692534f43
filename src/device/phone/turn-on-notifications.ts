import { installedAppInfo } from '#device/app-update.ts';
import { permissionAnswers } from '#device/notifications.ts';
import { readStoredText, writeStoredText } from '#foundation/device-storage.ts';
import { afterNextToast, choicesToast, showPlainToast } from '#foundation/ui/toasts.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { syncNativeAlarms } from './alarms.ts';
import {
  nativeNotificationPermission,
  openNotificationSettings,
  requestNotificationPermission,
} from './permission.ts';

/**
 * The storage key for the time at which the person was asked to allow notifications. They are only asked once
 * automatically.
 */
const askedKey = 'orvane.notify.asked.v1';
/** The storage key for the version of the phone app in which the person has postponed the question. */
const laterKey = 'orvane.notify.later.v1';
const hintMs = 8_000;

let removeOffToast: (() => void) | undefined;

function forgetOffToast(): void {
  removeOffToast?.();
  removeOffToast = undefined;
}

async function turnOn(store: PlanStore): Promise<void> {
  if (!store.data.settings.reminders?.enabled) store.setReminders({ enabled: true });
  await syncNativeAlarms(store);
}

/** Turns reminders on. If the person has blocked notifications, the phone's settings are opened. */
export async function turnOnNotifications(store: PlanStore): Promise<void> {
  const answer = await requestNotificationPermission();
  if (answer === 'granted') await turnOn(store);
  else if (!(await openNotificationSettings())) {
    showPlainToast('Turn them on in Android Settings › Apps › Orvane › Notifications', hintMs);
  }
}

/** Tells the person that the phone blocks reminders. The message stays until they choose what to do. */
export function showNotificationsOffToast(store: PlanStore, build: string): void {
  if (removeOffToast) return;
  const choices = [
    { label: 'Turn on', run: () => void turnOnNotifications(store) },
    { label: 'Turn reminders off', run: () => store.setReminders({ enabled: false }) },
    { label: 'Later', run: () => writeStoredText(laterKey, build) },
  ].map(({ label, run }) => ({
    label,
    run: () => {
      removeOffToast = undefined;
      run();
    },
  }));
  removeOffToast = choicesToast('Notifications are off', choices, Number.POSITIVE_INFINITY, () => {
    removeOffToast = undefined;
    afterNextToast(() => void askForNotifications(store));
  });
}

/** Removes this message after the person has allowed notifications in the phone's settings. */
export async function lookAgainAtPermission(store: PlanStore): Promise<void> {
  permissionAnswers.note();
  if (removeOffToast) await askForNotifications(store);
}

/** Makes sure that a person who wants reminders gets them on this phone. Never fails. */
export async function askForNotifications(store: PlanStore): Promise<void> {
  if (store.data.settings.reminders?.enabled === false) {
    forgetOffToast();
    return;
  }
  const permission = await nativeNotificationPermission();
  if (!permission) return;
  const isFirst = permission !== 'denied' && !readStoredText(askedKey);
  if (permission !== 'granted' && isFirst) writeStoredText(askedKey, new Date().toISOString());
  if (permission === 'granted' || (isFirst && (await requestNotificationPermission()) === 'granted')) {
    forgetOffToast();
    await turnOn(store);
    return;
  }
  const app = await installedAppInfo();
  const build = app?.apkCommit ?? String(app?.nativeLevel ?? 'app');
  if (readStoredText(laterKey) !== build) showNotificationsOffToast(store, build);
}
