import { afterWrite } from '#calendar/events/calendar-sync.ts';
import { type GoogleCalendarClient, googleClient } from '#cloud/google/calendar-client.ts';
import { showLightToast } from '#foundation/ui/toasts.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** Something that the Assistant writes to a calendar. */
export interface CalendarWrite {
  calendarId: string;
  /** Writes it; what fails throws. */
  write(client: GoogleCalendarClient): Promise<unknown>;
  /** What the developer log says when that fails. */
  failure: string;
  /** Has the plan say again what the calendar still holds, when it could not be written to. */
  takeBack?: () => void;
}

/**
 * Writes to a calendar what the person has agreed to, and shows what it holds then; tells whether that went well. If not,
 * the person is told, and can try again.
 */
export async function writeToCalendar(store: PlanStore, wanted: CalendarWrite): Promise<boolean> {
  try {
    await wanted.write(googleClient());
  } catch (error) {
    console.error(wanted.failure, error);
    wanted.takeBack?.();
    showLightToast('Couldn’t save that. Please try again.');
    return false;
  }
  // What changes in the plan is drawn by whoever shows it.
  await afterWrite(store, () => {}, wanted.calendarId).catch((error: unknown) => {
    console.error(wanted.failure, error);
  });
  return true;
}
