import { isNativeApp } from '#foundation/phone-app.ts';
import { showLightToast } from '#foundation/ui/toasts.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { askNotificationPermission, blockedNotificationsText } from './notifications.ts';

/** Asks the person to allow notifications on the phone, and then sets its alarms. */
async function askOnPhone(store: PlanStore): Promise<undefined> {
  const [{ requestNotificationPermission }, { syncNativeAlarms }] = await Promise.all([
    import('./phone/permission.ts'),
    import('./phone/alarms.ts'),
  ]);
  await requestNotificationPermission();
  await syncNativeAlarms(store);
}

/**
 * Turns reminders on, and asks the person to allow notifications on this device. Reminders stay turned on whatever the
 * answer is, but the person is told if notifications are blocked.
 */
export async function turnRemindersOn(store: PlanStore): Promise<void> {
  const asked = isNativeApp() ? askOnPhone(store) : askNotificationPermission();
  // The setting is changed before the answer, because some people ignore the browser's question.
  store.setReminders({ enabled: true });
  const permission = await asked;
  if (permission === 'denied') showLightToast(blockedNotificationsText, 9_000, 'is-top');
}
