import { googleClient } from '#cloud/google/calendar-client.ts';
import { showPlainToast } from '#foundation/ui/toasts.ts';
import { isLocalCalendarId, sourceById } from '#plan/calendar/calendar-sources.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** Whether events in a calendar can be changed: the person has write access, and the calendar can be reached. */
export function canChangeEvents({ data }: Pick<PlanStore, 'data'>, calendarId: string): boolean {
  if (!sourceById(data, calendarId)?.writable) return false;
  return isLocalCalendarId(calendarId) || googleClient().isConfigured();
}

/** Says why an event stays where it is when somebody drags it, although its calendar can only be viewed. */
export function explainFixedEvent(element: HTMLElement, { title }: Pick<CalendarEvent, 'title'>): void {
  element.draggable = true;
  element.addEventListener('dragstart', (event) => {
    event.preventDefault();
    showPlainToast(`“${title}” can’t be moved here: its calendar is view only`);
  });
}
