import { isNativeApp } from '#foundation/phone-shell.ts';
import { showLightToast } from '#foundation/ui/toasts.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { askNotificationPermission, blockedNotificationsText } from './notifications.ts';

/** Asks for notifications on the phone around the page, which then holds the alarms. */
async function askOnPhone(store: PlanStore): Promise<undefined> {
  const [{ requestNotificationPermission }, { syncNativeAlarms }] = await Promise.all([
    import('./phone/permission.ts'),
    import('./phone/alarms.ts'),
  ]);
  await requestNotificationPermission();
  await syncNativeAlarms(store);
}

/**
 * Turns reminders on, and asks the person to allow notifications here. What they answer changes nothing about the wish:
 * they are told what is in its way.
 */
export async function turnRemindersOn(store: PlanStore): Promise<void> {
  const asked = isNativeApp() ? askOnPhone(store) : askNotificationPermission();
  // Whoever looks past the browser's question never answers it.
  store.setReminders({ enabled: true });
  const permission = await asked;
  if (permission === 'denied') showLightToast(blockedNotificationsText, 9_000, 'is-top');
}
