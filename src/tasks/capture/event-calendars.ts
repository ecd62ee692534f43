import { recordById } from '#foundation/records.ts';
import { calendarSources, isLocalCalendarId } from '#plan/calendar/calendar-sources.ts';
import type { CalendarSource } from '#plan/document/calendar-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { captureParts } from './capture-parts.ts';
import { lastCalendarId } from './last-calendar.ts';

/** The calendars in which an event can be created now. */
export function offeredCalendars(plan: PlanDocument): CalendarSource[] {
  const { connectedAs, lastSyncedAt } = plan.calendar;
  const canReachGoogle = Boolean(captureParts.createEvent && connectedAs && lastSyncedAt);
  return calendarSources(plan).filter(
    ({ id, writable }) => writable && (canReachGoogle || isLocalCalendarId(id)),
  );
}

/** The default calendar for a new event: the one that was last used, else the main calendar of the Google account. */
export function usualCalendarId(plan: PlanDocument): string {
  const offered = offeredCalendars(plan);
  const usual =
    recordById(offered, lastCalendarId()) ?? recordById(offered, plan.calendar.connectedAs) ?? offered[0];
  return usual?.id ?? '';
}
