import { showLightToast } from '#foundation/ui/toasts.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { askNotificationPermission, blockedNotificationsText } from './notifications.ts';

/**
 * Turns reminders on, and asks the browser for notifications. What it answers changes nothing about the wish: the person
 * is told what is in its way.
 */
export async function turnRemindersOn(store: PlanStore, redraw: () => void): Promise<void> {
  const asked = askNotificationPermission();
  // Whoever looks past the browser's question never answers it.
  store.setReminders({ enabled: true });
  redraw();
  const permission = await asked;
  redraw();
  if (permission === 'denied') showLightToast(blockedNotificationsText, 9_000, 'is-top');
}
