import { googleClient } from '#cloud/google/calendar-client.ts';
import { isLocalCalendarId, sourceById } from '#plan/calendar/calendar-sources.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** Whether events in a calendar can be changed: the person has write access, and the calendar can be reached. */
export function canChangeEvents({ data }: Pick<PlanStore, 'data'>, calendarId: string): boolean {
  if (!sourceById(data, calendarId)?.writable) return false;
  return isLocalCalendarId(calendarId) || googleClient().isConfigured();
}
