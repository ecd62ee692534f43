/*
 * Switches a calendar's sync on in the store first, then fetches: a calendar with an ICS address
 * is refreshed alone, while others go through the general sync.
 */
import { syncCalendars } from '#calendar/events/calendar-sync.ts';
import { refreshIcsSources } from '#cloud/ics-sources.ts';
import { sourceById } from '#plan/calendar/calendar-sources.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** Starts syncing a calendar. */
export function turnOnSourceSync(store: PlanStore, sourceId: string): void {
  store.setSourceSync(sourceId, true);
  if (!sourceById(store.data, sourceId)?.ics) {
    void syncCalendars(store);
    return;
  }
  void refreshIcsSources(store, sourceId);
}
