import { calendarBar } from '#calendar/sources/calendar-bar.ts';
import { googleClient } from '#cloud/google/calendar-client.ts';
import { looseOnCard, settingsCard } from '#settings/settings-card.ts';
import type { SettingsGroup } from '#settings/settings-groups.ts';

/** The connection to Google Calendar. */
export const googleCalendarGroup: SettingsGroup = {
  id: 'gcal',
  section: 'connections',
  label: 'Google Calendar',
  // Without access to Google, nothing can be connected. The group is shown only if there are still events from an
  // earlier connection.
  isOffered: ({ calendar }) => googleClient().isConfigured() || Boolean(calendar.lastSyncedAt),
  summary({ store }) {
    const { connectedAs, lastError, lastSyncedAt } = store.data.calendar;
    return lastError && lastSyncedAt ? 'Needs reconnecting' : connectedAs || 'Not connected';
  },
  body: ({ store }) => settingsCard(looseOnCard(calendarBar(store))),
};
