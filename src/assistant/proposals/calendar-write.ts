import { afterWrite } from '#calendar/events/calendar-sync.ts';
import { type GoogleCalendarClient, googleClient } from '#cloud/google/calendar-client.ts';
import { showLightToast, showPlainToast } from '#foundation/ui/toasts.ts';
import { PlanLeftError } from '#plan/calendar/google-access.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** A change to a calendar that the Assistant has proposed. */
export interface CalendarWrite {
  calendarId: string;
  /** Saves the change. Throws if that fails. */
  write(client: GoogleCalendarClient): Promise<unknown>;
  /** The message in the browser's console if that fails. */
  failure: string;
  /** The message for the person if that fails. By default, it suggests to try again. */
  problem?: string;
  /** Restores the plan to what the calendar still contains, after a failure. */
  takeBack?: () => void;
}

/**
 * Saves an accepted change in a calendar, and then updates the plan from that calendar. Resolves to whether saving
 * succeeded. If not, the person gets a message. A change to the application's own calendar is stored before this
 * function returns, so it belongs to the current undo step.
 */
export async function writeToCalendar(store: PlanStore, wanted: CalendarWrite): Promise<boolean> {
  const { calendarId, failure, problem, takeBack } = wanted;
  try {
    await wanted.write(googleClient());
  } catch (error) {
    if (error instanceof PlanLeftError) return false;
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
