import { syncCalendars } from '#calendar/events/calendar-sync.ts';
import { googleClient } from '#cloud/google/calendar-client.ts';
import { askChoice } from '#foundation/ui/ask-choice.ts';
import type { PlanStore } from '#store/plan-store.ts';

let isOpen = false;

/**
 * Asks once whether to connect Google Calendar, if this build can do that. It isn't asked again, whatever the answer
 * is.
 */
export function inviteToGoogle(store: PlanStore): void {
  const { calendarInviteSeen } = store.data.settings;
  if (isOpen || calendarInviteSeen || store.data.calendar.connectedAs || !googleClient().isConfigured())
    return;
  isOpen = true;
  // In a new task, so that the page is shown before the question.
  setTimeout(async () => {
    const connects = await askChoice('Google Calendar', undefined, [
      { label: 'Not now', value: false },
      { label: 'Connect Google Calendar', value: true, isDefault: true },
    ]);
    isOpen = false;
    store.updateSettings({ calendarInviteSeen: true });
    if (connects) await syncCalendars(store);
  });
}
