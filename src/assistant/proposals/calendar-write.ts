import { afterWrite } from '#calendar/events/calendar-sync.ts';
import { type GoogleCalendarClient, googleClient } from '#cloud/google/calendar-client.ts';
import { showLightToast, showPlainToast } from '#foundation/ui/toasts.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** Something that the Assistant writes to a calendar. */
export interface CalendarWrite {
  calendarId: string;
  /** Writes it; what fails throws. */
  write(client: GoogleCalendarClient): Promise<unknown>;
  /** What the developer log says when that fails. */
  failure: string;
  /** What the person is told then, if trying again is not what helps. */
  problem?: string;
  /** Has the plan say again what the calendar still holds, when it could not be written to. */
  takeBack?: () => void;
}

/**
 * Writes to a calendar what the person has agreed to, and shows what it holds then; tells whether that went well. If not,
 * the person is told, and can try again. What is written to the application's own calendar is there when this returns,
 * and belongs to the step that is open then.
 */
export async function writeToCalendar(store: PlanStore, wanted: CalendarWrite): Promise<boolean> {
  const { calendarId, failure, problem, takeBack } = wanted;
  try {
    await wanted.write(googleClient());
  } catch (error) {
    console.error(failure, error);
    takeBack?.();
    if (problem) showPlainToast(problem);
    else showLightToast('Couldn’t save that. Please try again.');
    return false;
  }
  try {
    await afterWrite(store, calendarId);
  } catch (error) {
    console.error(failure, error);
  }
  return true;
}
