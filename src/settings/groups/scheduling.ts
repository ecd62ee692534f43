import { plural } from '#foundation/text.ts';
import { doNotScheduleZone } from '#plan/calendar/zones.ts';
import { settingsCard } from '#settings/settings-card.ts';
import type { SettingsGroup } from '#settings/settings-groups.ts';
import { noScheduleZoneRow } from '#tasks/no-schedule-row.ts';

/** The times at which nothing is scheduled automatically. */
export const schedulingGroup: SettingsGroup = {
  id: 'scheduling',
  section: 'plan',
  label: 'Scheduling',
  summary({ store }) {
    const count = doNotScheduleZone(store.data)?.windows?.length ?? 0;
    return `Do not schedule · ${plural(count, 'window')}`;
  },
  body: ({ store }) => settingsCard(noScheduleZoneRow(store)),
};
