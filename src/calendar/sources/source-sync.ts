import { syncCalendars } from '#calendar/events/calendar-sync.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** Has a calendar's events kept up to date from now on. */
export function turnOnSourceSync(store: PlanStore, sourceId: string, done: () => void): void {
  store.setSourceSync(sourceId, true);
  void syncCalendars(store, done);
}
