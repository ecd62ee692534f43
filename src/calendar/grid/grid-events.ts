import type { DayKey } from '#foundation/basic-types.ts';
import { hueColor } from '#foundation/hue-colours.ts';
import { eventsForView } from '#plan/calendar/calendar-events.ts';
import { calendarName, sourceById } from '#plan/calendar/calendar-sources.ts';
import { eventColor } from '#plan/calendar/google-event-fields.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { TimeGridContext } from './time-grid-context.ts';

/** The view to which each page belongs in the settings that say where a calendar is shown. */
const viewOfPage: ReadonlyMap<string, string> = new Map([
  ...['', 'today', 'dashboard', 'released'].map((page) => [page, 'today'] as const),
  ['week', 'week'],
  ['calendar', 'calendar'],
]);

/** The view of the open page in those settings. Undefined if the page has none. */
export function shownView(): string | undefined {
  const [page = ''] = location.hash.replace(/^#/, '').split('?', 1);
  return viewOfPage.get(page);
}

/** The events of a day that are shown on the open page. */
export function gridEventsOfDay(
  { store, sourceIds }: Pick<TimeGridContext, 'store' | 'sourceIds'>,
  day: DayKey,
): CalendarEvent[] {
  const events = eventsForView(store.data, day, shownView());
  return sourceIds ? events.filter(({ sourceId }) => sourceIds.has(sourceId)) : events;
}

/** The colour of an event, or else that of its calendar. */
export function eventItemColor(plan: PlanDocument, event: CalendarEvent): string | undefined {
  const source = sourceById(plan, event.sourceId);
  return eventColor(event) ?? (source && hueColor(source.hue));
}

/** The tooltip of an event: its title and calendar. If both have the same name, it is shown once. */
export function eventTip(plan: PlanDocument, event: CalendarEvent): string {
  const source = sourceById(plan, event.sourceId);
  const calendar = source && calendarName(source);
  const isSaid = !calendar || calendar.toLowerCase() === event.title.toLowerCase();
  return isSaid ? event.title : `${event.title} · ${calendar}`;
}
