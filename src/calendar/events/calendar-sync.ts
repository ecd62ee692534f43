import { googleSyncLoaded } from '#cloud/google/engine-loading.ts';
import { googleSync } from '#cloud/google/sync-engine.ts';
import { isLocalCalendarId } from '#plan/calendar/calendar-sources.ts';
import type { MovedSeries } from '#store/operations/calendar/event-successors.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** Reads the person's calendars at Google, who may be asked for access, and shows what they hold. */
export async function syncCalendars(_store: PlanStore, rerender: () => void): Promise<void> {
  if (!googleSync()) await googleSyncLoaded();
  await googleSync()?.syncCalendar();
  rerender();
}

/**
 * Shows what a calendar holds after it was written to. What was tied to events that moved there goes on with those that
 * took their places, which are known only now.
 */
export async function afterWrite(
  store: PlanStore,
  rerender: () => void,
  calendarId: string,
  moved?: MovedSeries,
): Promise<void> {
  if (isLocalCalendarId(calendarId) || !store.calendar.connectedAs) {
    rerender();
    return;
  }
  await syncCalendars(store, rerender);
  if (!moved) return;
  store.succeedSeries(moved);
  rerender();
}
