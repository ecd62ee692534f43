import { calendarEventId } from '#plan/calendar/calendar-events.ts';
import { sameJson } from '#plan/changes/change-lists.ts';
import type { PlanStore } from '#store/plan-store.ts';

const mostHidden = 2000;

/** Which events are hidden besides the given one. */
export interface HideOptions {
  seriesId?: string | null | undefined;
  /** The whole series. */
  all?: boolean;
}

/** Hiding events of the calendar, and showing them again. */
export const hiddenEventOperations = {
  /**
   * Hides an event or its whole series, or shows it. Showing any event of a hidden series shows the whole series again.
   */
  setEventHidden(
    this: PlanStore,
    eventId: string,
    hide: boolean,
    { seriesId, all = false }: HideOptions = {},
  ): void {
    const { settings } = this.data;
    const stored = settings.hiddenEvents ?? [];
    const seriesKey = seriesId ? `series:${seriesId}` : undefined;
    const event = calendarEventId({ id: eventId });
    const others = stored.filter(
      (key) => calendarEventId({ id: key }) !== event && (key !== seriesKey || (hide && !all)),
    );
    const added = hide ? [(all && seriesKey) || event] : [];
    const hidden = [...others, ...added].slice(-mostHidden);
    if (sameJson(hidden, stored)) return;
    this.checkpoint(hide ? `Hide ${all ? 'series' : 'event'}` : 'Show event');
    settings.hiddenEvents = hidden;
    if (!hidden.length) settings.showHiddenEvents = false;
  },
};
