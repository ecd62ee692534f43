import type { RowMenuItem } from '#foundation/ui/row-menu.ts';
import { isEventHidden, isSeriesHidden } from '#plan/calendar/calendar-events.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** Menu entries for hiding an event or its whole series, or for showing it again. */
export function hideChoices(store: PlanStore, event: CalendarEvent, done: () => void): RowMenuItem[] {
  const { id, seriesId } = event;
  const choice = (label: string, hide: boolean, all = false): RowMenuItem => ({
    label,
    run: () => {
      store.setEventHidden(id, hide, { seriesId, all });
      done();
    },
  });
  if (isEventHidden(store.data, event)) {
    const withSeries = Boolean(seriesId && isSeriesHidden(store.data, seriesId));
    return [choice(withSeries ? 'Show all in series' : 'Show event', false)];
  }
  if (!seriesId) return [choice('Hide event', true)];
  return [choice('Hide this event', true), choice('Hide all in series', true, true)];
}
