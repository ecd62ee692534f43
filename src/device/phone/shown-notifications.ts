import { staleReminders } from '#plan/reminders/fired-reminders.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { remindersPlugin } from './reminders-plugin.ts';

/** What the phone shows notifications of. */
export async function shownNotifications(): Promise<{ kind: string; objectId: string }[]> {
  try {
    return (await remindersPlugin()?.shown())?.shown ?? [];
  } catch {
    return [];
  }
}

/** Takes the notifications of some things off the phone's screen, and tells how many there were. */
export async function clearShownNotifications(kind: string, ids: readonly string[]): Promise<number> {
  if (ids.length === 0) return 0;
  try {
    return (await remindersPlugin()?.clearShown({ kind, ids: [...ids] }))?.cleared ?? 0;
  } catch {
    return 0;
  }
}

/** Takes off the phone's screen what was settled or moved while the application was closed here. */
export async function clearStaleShownReminders({ data }: PlanStore): Promise<void> {
  const shown = await shownNotifications();
  for (const [kind, ids] of staleReminders(data, shown)) await clearShownNotifications(kind, ids);
}
