import { staleReminders } from '#plan/reminders/fired-reminders.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { remindersPlugin } from './reminders-plugin.ts';

/** What the currently shown notifications of the phone are about. */
export async function shownNotifications(): Promise<{ kind: string; objectId: string }[]> {
  try {
    return (await remindersPlugin()?.shown())?.shown ?? [];
  } catch {
    return [];
  }
}

/** Removes the notifications about some records from the phone. Returns their number. */
export async function clearShownNotifications(kind: string, ids: readonly string[]): Promise<number> {
  if (ids.length === 0) return 0;
  try {
    return (await remindersPlugin()?.clearShown({ kind, ids: [...ids] }))?.cleared ?? 0;
  } catch {
    return 0;
  }
}

/** Removes notifications whose subject was completed or moved while the application was closed on this phone. */
export async function clearStaleShownReminders({ data }: PlanStore): Promise<void> {
  const shown = await shownNotifications();
  for (const [kind, ids] of staleReminders(data, shown)) await clearShownNotifications(kind, ids);
}
