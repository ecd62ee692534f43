import { syncCalendars } from '#calendar/events/calendar-sync.ts';
import { googleClient } from '#cloud/google/calendar-client.ts';
import { actionToast, afterToasts } from '#foundation/ui/toasts.ts';
import type { PlanStore } from '#store/plan-store.ts';

/**
 * Offers once to connect Google Calendar, if this build can do that. This is only a message, because the person may
 * already be typing or pressing something. The calendar's sidebar has the same button.
 */
export function inviteToGoogle(store: PlanStore): void {
  const { calendarInviteSeen } = store.data.settings;
  if (calendarInviteSeen || store.data.calendar.connectedAs || !googleClient().isConfigured()) return;
  const offer = () => {
    if (store.data.settings.calendarInviteSeen) return;
    store.updateSettings({ calendarInviteSeen: true });
    actionToast('Your Google Calendar can be shown here, too', 'Connect', () => void syncCalendars(store));
  };
  // In a new task, because drawing the page changes nothing.
  setTimeout(() => afterToasts(offer));
}
