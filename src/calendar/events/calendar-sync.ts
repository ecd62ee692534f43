import { googleSyncLoaded } from '#cloud/google/engine-loading.ts';
import type { SavedEvent } from '#cloud/google/event-calendar.ts';
import { googleSync } from '#cloud/google/sync-engine.ts';
import { longDayNames } from '#foundation/dates.ts';
import { showPlainToast } from '#foundation/ui/toasts.ts';
import { isLocalCalendarId } from '#plan/calendar/calendar-sources.ts';
import { importGoogleEvent } from '#plan/calendar/google-import.ts';
import type { MovedSeries } from '#store/operations/calendar/event-successors.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** Reads the person's calendars at Google, who may be asked for access, and shows what they hold. */
export async function syncCalendars(_store: PlanStore): Promise<void> {
  if (!googleSync()) await googleSyncLoaded();
  await googleSync()?.syncCalendar();
}

/** Shows a new event that its calendar has taken, which is read from there a while later, and much later without a network. */
export function showMade(store: PlanStore, calendarId: string, event: SavedEvent): void {
  if (isLocalCalendarId(calendarId) || event.recurrence) return;
  store.restoreEvents(importGoogleEvent(event, calendarId, new Date().toISOString()));
}

/**
 * Shows what a calendar holds after it was written to, and says so when a series could not move. What was tied to events
 * that moved there goes on with those that took their places, which are known only now.
 */
export async function afterWrite(store: PlanStore, calendarId: string, moved?: MovedSeries): Promise<void> {
  if (moved?.taken !== undefined) {
    showPlainToast(`The series is on ${longDayNames[moved.taken]}s already, so it stays on its days.`);
  }
  if (isLocalCalendarId(calendarId) || !store.calendar.connectedAs) return;
  if (!googleSync()) await googleSyncLoaded();
  await googleSync()?.readAfterWrite();
  if (moved) store.succeedSeries(moved);
}
