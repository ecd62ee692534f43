import type { DayKey } from '#foundation/basic-types.ts';
import { type ZoneOccurrence, zonesForDay } from '#plan/calendar/zones.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** Whether dedicated zones are shown on the calendar. */
export function zonesShown(store: PlanStore): boolean {
  return store.data.settings.timeBlocksHidden !== true;
}

/** The zones of a day that aren't hidden, including hours in which nothing is scheduled. */
export function zonesToDraw(store: PlanStore, day: DayKey): ZoneOccurrence[] {
  const { zonesHidden = [] } = store.data.settings;
  return zonesForDay(store.data, day, { dns: true }).filter(({ block }) => !zonesHidden.includes(block.id));
}
