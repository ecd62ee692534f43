import { isNativeApp } from '#foundation/phone-app.ts';
import { showLightToast } from '#foundation/ui/toasts.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { askNotificationPermission, blockedNotificationsText } from './notifications.ts';

/** Asks the person to allow notifications on the phone. If they are blocked, it opens the phone's settings. */
async function askOnPhone(store: PlanStore): Promise<undefined> {
  const { turnOnNotifications } = await import('./phone/turn-on-notifications.ts');
  await turnOnNotifications(store);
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
