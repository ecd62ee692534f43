import { scrollingGrid } from '#calendar/grid/grid-scrolls.ts';
import { renderTimeGrid } from '#calendar/grid/time-grid.ts';
import type { DayKey } from '#foundation/basic-types.ts';
import { plannerCalendarIds } from '#plan/planning/planner-prefs.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** The hours of a day with the calendars that the planner shows. They scroll by themselves. */
export function renderDayHours(
  store: PlanStore,
  day: DayKey,
  hours: { readonly row: number; readonly endHour: number },
): HTMLElement {
  const sources = plannerCalendarIds(store.data);
  return scrollingGrid(
    renderTimeGrid(store, day, {
      foot: false,
      startHour: 6,
      ...hours,
      ...(sources && { sources }),
    }),
  );
}
