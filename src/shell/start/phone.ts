import { backendSettings } from '#cloud/backend-settings.ts';
import type { SyncEngine } from '#cloud/sync-engine.ts';
import { startUpdateChecks } from '#device/app-update.ts';
import { listenNotificationTaps } from '#device/phone/notification-taps.ts';
import { keepPhoneRegistered } from '#device/phone/phone-registration.ts';
import { startPhoneReminders } from '#device/phone/start-reminders.ts';
import { startWidgetSync } from '#device/widgets/exchange.ts';
import { routeTap } from '#shell/route-taps.ts';
import type { ShellCore } from '#shell/shell-core.ts';
import type { PlanStore } from '#store/plan-store.ts';

// This module is loaded only in the phone app.

// This comes first, because a tap on a notification may have started the application.
listenNotificationTaps();

/** Keeps the phone app up to date, and passes alarms and the content of widgets to the phone. */
export function followOnPhone(shell: ShellCore): void {
  startUpdateChecks();
  startPhoneReminders(shell.store, (tap) => routeTap(shell, tap));
  startWidgetSync(shell.store);
}

/** Connects the phone with the person's account. */
export function followAccountOnPhone(store: PlanStore, sync: SyncEngine): void {
  keepPhoneRegistered(store, sync, backendSettings());
}
