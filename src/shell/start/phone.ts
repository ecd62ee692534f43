import { backendSettings } from '#cloud/backend-settings.ts';
import type { SyncEngine } from '#cloud/sync-engine.ts';
import { startUpdateChecks } from '#device/app-update.ts';
import { startAccountRelays } from '#device/phone/account-relays.ts';
import { startPhoneReminders } from '#device/phone/start-reminders.ts';
import { listenNotificationTaps } from '#device/phone/taps.ts';
import { startWidgetSync } from '#device/widgets/exchange.ts';
import { routeTap } from '#shell/route-taps.ts';
import type { ShellCore } from '#shell/shell-core.ts';
import type { PlanStore } from '#store/plan-store.ts';

// What the application does with the phone that it runs on; this loads inside the phone app alone.

// A tap may be what has opened the application.
listenNotificationTaps();

/** Keeps the phone app up to date, and has the phone ring and its widgets show what is in the plan on the screen. */
export function followOnPhone(shell: ShellCore): void {
  startUpdateChecks();
  startPhoneReminders(shell.store, (tap) => routeTap(shell, tap));
  startWidgetSync(shell.store);
}

/** Has the phone work for the person's account. */
export function followAccountOnPhone(store: PlanStore, sync: SyncEngine): void {
  startAccountRelays(store, sync, backendSettings());
}
