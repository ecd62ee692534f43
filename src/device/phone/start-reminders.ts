import { reminderSettings } from '#plan/reminders/reminder-settings.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { syncNativeAlarms } from './alarms.ts';
import { takePendingActions } from './notification-actions.ts';
import { setTapRouter } from './notification-taps.ts';
import { remindersPlugin } from './reminders-plugin.ts';
import { clearStaleShownReminders } from './shown-notifications.ts';
import { askForNotifications, lookAgainAtPermission } from './turn-on-notifications.ts';

const restMs = 2_000;

let hasStarted = false;

/**
 * Keeps the phone's alarms in sync with the plan, and applies presses on them to the plan. `routeTap` opens the address
 * of a tapped notification or widget.
 */
export function startPhoneReminders(store: PlanStore, routeTap: (url: string) => void): void {
  setTapRouter(routeTap);
  const plugin = remindersPlugin();
  if (hasStarted || !plugin) return;
  hasStarted = true;

  let waiting: ReturnType<typeof setTimeout> | undefined;
  let isWanted = false;
  const sync = async () => {
    clearTimeout(waiting);
    waiting = undefined;
    await syncNativeAlarms(store);
    const { enabled } = reminderSettings(store.data);
    if (enabled === isWanted) return;
    isWanted = enabled;
    // On a new phone, this setting arrives with the account's plan.
    void askForNotifications(store);
  };
  const comeBack = async () => {
    // Presses are applied first, because they change which alarms are needed.
    await takePendingActions(store);
    await sync();
    await lookAgainAtPermission(store);
    await clearStaleShownReminders(store);
  };
  store.subscribe(() => {
    clearTimeout(waiting);
    waiting = setTimeout(sync, restMs);
  });
  document.addEventListener('visibilitychange', () => {
    if (!document.hidden) void comeBack();
    // The phone may close the page before the waiting time is over.
    else if (waiting !== undefined) void sync();
  });
  try {
    plugin.addListener('actions', () => void takePendingActions(store));
  } catch {
    // Presses are read when the person returns.
  }
  void comeBack();
}
