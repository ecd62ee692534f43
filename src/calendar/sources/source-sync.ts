import { syncCalendars } from '#calendar/events/calendar-sync.ts';
import { refreshIcsSources } from '#cloud/ics-sources.ts';
import { sourceById } from '#plan/calendar/calendar-sources.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** Has a calendar's events kept up to date from now on. */
export function turnOnSourceSync(store: PlanStore, sourceId: string, done: () => void): void {
  store.setSourceSync(sourceId, true);
  if (!sourceById(store.data, sourceId)?.ics) {
    void syncCalendars(store, done);
    return;
  }
  done();
  void refreshIcsSources(store, done, sourceId);
}
