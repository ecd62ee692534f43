import { calendarBar } from '#calendar/sources/calendar-bar.ts';
import { googleClient } from '#cloud/google/calendar-client.ts';
import { looseOnCard, settingsCard } from '#settings/settings-card.ts';
import type { SettingsGroup } from '#settings/settings-groups.ts';

/** The calendars that come from Google. */
export const googleCalendarGroup: SettingsGroup = {
  id: 'gcal',
  section: 'connections',
  label: 'Google Calendar',
  // Without a way to Google there is nothing to connect, only what was brought from there before.
  isOffered: ({ calendar }) => googleClient().isConfigured() || Boolean(calendar.lastSyncedAt),
  rows: { 'Connect Google Calendar': 'sync events disconnect' },
  summary({ store }) {
    const { connectedAs, lastError, lastSyncedAt } = store.calendar;
    return lastError && lastSyncedAt ? 'Needs reconnecting' : connectedAs || 'Not connected';
  },
  body: ({ store }) => settingsCard(looseOnCard(calendarBar(store))),
};
