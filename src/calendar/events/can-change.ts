import { googleClient } from '#cloud/google/calendar-client.ts';
import { isLocalCalendarId, sourceById } from '#plan/calendar/calendar-sources.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** Whether the events of a calendar can be changed: it lets the person write, and there is a way to it. */
export function canChangeEvents({ data }: Pick<PlanStore, 'data'>, calendarId: string): boolean {
  if (!sourceById(data, calendarId)?.writable) return false;
  return isLocalCalendarId(calendarId) || googleClient().isConfigured();
}
