import { isNativeApp } from '#foundation/phone-app.ts';
import { apiUrl, hasServerPart } from '#foundation/server-address.ts';
import {
  changedReminders,
  type FiredReminders,
  firedReminders,
  reminderNow,
} from '#plan/reminders/fired-reminders.ts';
import { reminderSettings } from '#plan/reminders/reminder-settings.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** Asks the server to remove reminders from the person's phones. It isn't repeated if it fails. */
async function clearOnPhones(kind: string, ids: readonly string[], token: string): Promise<void> {
  await fetch(apiUrl('/api/push/clear'), {
    method: 'POST',
    headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
    body: JSON.stringify({ kind, ids }),
  }).catch(() => {});
}

/**
 * Removes the notifications of reminders that were completed here from the person's phones, where they are shown while
 * the application is closed.
 */
export class ReminderClearing {
  readonly #store: PlanStore;
  readonly #token: () => Promise<string | null | undefined>;
  #day = '';
  #fired: FiredReminders = new Map();

  constructor(store: PlanStore, token: () => Promise<string | null | undefined>) {
    this.#store = store;
    this.#token = token;
  }

  /** Remembers the reminders that have rung, or will before the next call. From then on, they can be cleared. */
  look(): void {
    const { day, minutes } = reminderNow();
    this.#day = day;
    const { data } = this.#store;
    const { enabled } = reminderSettings(data);
    this.#fired = enabled ? firedReminders(data, { day, minutes: minutes + 1 }) : new Map();
  }

  /** Clears reminders whose subject was completed, moved or deleted since the last call. */
  async clear(): Promise<void> {
    const [day, fired] = [this.#day, this.#fired];
    this.look();
    // At midnight, yesterday's reminders are no longer in the list, but that doesn't mean that they were completed.
    const settled = day === this.#day ? changedReminders(fired, this.#fired) : new Map<string, string[]>();
    if (settled.size === 0) return;
    if (isNativeApp()) {
      const { clearShownNotifications } = await import('./phone/shown-notifications.ts');
      for (const [kind, ids] of settled) void clearShownNotifications(kind, ids);
    }
    if (!hasServerPart('push')) return;
    const token = await this.#token().catch(() => undefined);
    if (token) for (const [kind, ids] of settled) await clearOnPhones(kind, ids, token);
  }
}
