import { hasCalendarLinks, renderCalendarLinksSection } from '#calendar/subscriptions/calendar-links.ts';
import { calendarFeedsSummary } from '#plan/calendar/subscribed-calendars.ts';
import { looseOnCard, settingsCard } from '#settings/settings-card.ts';
import type { SettingsGroup } from '#settings/settings-groups.ts';

/** The calendars that are subscribed by link, and the links that show the plan in other calendars. */
export const calendarLinksGroup: SettingsGroup = {
  id: 'callinks',
  section: 'connections',
  label: 'Calendar links',
  isOffered: hasCalendarLinks,
  summary: ({ store }) => calendarFeedsSummary(store.data),
  body: ({ store, sync }) => settingsCard(looseOnCard(renderCalendarLinksSection(store, sync))),
};
