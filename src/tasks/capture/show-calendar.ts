import { sourceById } from '#plan/calendar/calendar-sources.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** Makes a calendar visible and syncs it from now on, because an event was just added to it. */
export function showCalendar(store: PlanStore, id: string): void {
  const source = sourceById(store.data, id);
  if (source?.hidden) store.updateSource(id, { hidden: undefined });
  if (source && !source.enabled) store.setSourceSync(id, true);
}
