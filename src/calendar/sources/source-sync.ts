import { syncCalendars } from '#calendar/events/calendar-sync.ts';
import { recordById } from '#foundation/records.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** Has a calendar's events kept up to date from now on. */
export function turnOnSourceSync(store: PlanStore, sourceId: string, done: () => void): void {
  store.setSourceSync(sourceId, true);
  void syncCalendars(store, done);
}

/** Shows a calendar that is hidden or off, because something was just put on it. */
export function showCalendarSource(store: PlanStore, sourceId: string, done: () => void): void {
  const source = recordById(store.calendar.sources, sourceId);
  if (source?.hidden) store.updateSource(sourceId, { hidden: false });
  if (source && !source.enabled) turnOnSourceSync(store, sourceId, done);
  else done();
}
