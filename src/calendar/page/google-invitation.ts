import { syncCalendars } from '#calendar/events/calendar-sync.ts';
import { googleClient } from '#cloud/google/calendar-client.ts';
import { askChoice } from '#foundation/ui/ask-choice.ts';
import type { PlanStore } from '#store/plan-store.ts';

let isOpen = false;

/** Asks once whether to connect Google Calendar, where this build can. Any answer is the last. */
export function inviteToGoogle(store: PlanStore): void {
  const { calendarInviteSeen } = store.data.settings;
  if (isOpen || calendarInviteSeen || store.calendar.connectedAs || !googleClient().isConfigured()) return;
  isOpen = true;
  // The page stands before something is asked on it.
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
