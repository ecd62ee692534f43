import { sourceById } from '#plan/calendar/calendar-sources.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** Shows a calendar that an event was just put into, and fetches it from now on. */
export function showCalendar(store: PlanStore, id: string): void {
  const source = sourceById(store.data, id);
  if (source?.hidden) store.updateSource(id, { hidden: undefined });
  if (source && !source.enabled) store.setSourceSync(id, true);
}
