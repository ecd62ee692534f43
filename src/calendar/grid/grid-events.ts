import type { DayKey } from '#foundation/basic-types.ts';
import { hueColor } from '#foundation/hue-colours.ts';
import { eventsForView } from '#plan/calendar/calendar-events.ts';
import { calendarName, sourceById } from '#plan/calendar/calendar-sources.ts';
import { eventColor } from '#plan/calendar/google-event-fields.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { TimeGridContext } from './time-grid-context.ts';

/** The pages for which the person chooses which calendars they show. */
const viewOfPage: ReadonlyMap<string, string> = new Map([
  ...['', 'today', 'dashboard', 'released'].map((page) => [page, 'today'] as const),
  ['week', 'week'],
  ['calendar', 'calendar'],
]);

/** The open page as the calendars know it, which may be left out of some; none when they don't. */
export function shownView(): string | undefined {
  const [page = ''] = location.hash.replace(/^#/, '').split('?', 1);
  return viewOfPage.get(page);
}

/** The events of a day that a grid shows on the page that is open. */
export function gridEventsOfDay(
  { store, sourceIds }: Pick<TimeGridContext, 'store' | 'sourceIds'>,
  day: DayKey,
): CalendarEvent[] {
  const events = eventsForView(store.data, day, shownView());
  return sourceIds ? events.filter(({ sourceId }) => sourceIds.has(sourceId)) : events;
}

/** The colour of an event, else that of its calendar. */
export function eventItemColor(plan: PlanDocument, event: CalendarEvent): string | undefined {
  const source = sourceById(plan, event.sourceId);
  return eventColor(event) ?? (source && hueColor(source.hue));
}

/** What an event is called where it is pointed at: with its calendar, unless that is called alike. */
export function eventTip(plan: PlanDocument, event: CalendarEvent): string {
  const source = sourceById(plan, event.sourceId);
  const calendar = source && calendarName(source);
  const isSaid = !calendar || calendar.toLowerCase() === event.title.toLowerCase();
  return isSaid ? event.title : `${event.title} · ${calendar}`;
}
