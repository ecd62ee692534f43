import { googleSyncLoaded } from '#cloud/google/engine-loading.ts';
import type { SavedEvent } from '#cloud/google/event-calendar.ts';
import { googleSync } from '#cloud/google/sync-engine.ts';
import { longDayNames } from '#foundation/dates.ts';
import { showPlainToast } from '#foundation/ui/toasts.ts';
import { isLocalCalendarId } from '#plan/calendar/calendar-sources.ts';
import { importGoogleEvent } from '#plan/calendar/google-import.ts';
import type { MovedSeries } from '#plan/calendar/moved-series.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** Syncs the person's Google calendars. This may ask the person for access. */
export async function syncCalendars(_store: PlanStore): Promise<void> {
  if (!googleSync()) await googleSyncLoaded();
  await googleSync()?.syncCalendar();
}

/**
 * Shows a new event right after its calendar has accepted it. The next sync may only read it some time later, or much
 * later if the device is offline.
 */
export function showMade(store: PlanStore, calendarId: string, event: SavedEvent): void {
  if (isLocalCalendarId(calendarId) || event.recurrence) return;
  store.restoreEvents(importGoogleEvent(event, calendarId, new Date().toISOString()));
}

/**
 * Syncs after a calendar was changed, and says so if a series couldn't be moved. Tasks and other things that were
 * linked to moved events are linked to the events that replaced them, which are only known after the sync.
 */
export async function afterWrite(store: PlanStore, calendarId: string, moved?: MovedSeries): Promise<void> {
  if (moved?.taken !== undefined) {
    showPlainToast(`The series is on ${longDayNames[moved.taken]}s already, so it stays on its days.`);
  }
  if (isLocalCalendarId(calendarId) || !store.data.calendar.connectedAs) return;
  if (!googleSync()) await googleSyncLoaded();
  await googleSync()?.readAfterWrite();
  if (moved) store.succeedSeries(moved);
}
