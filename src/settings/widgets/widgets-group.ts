import { drawnLate } from '#foundation/ui/late.ts';
import type { SettingsGroup } from '#settings/settings-groups.ts';

/** The home-screen widgets on this phone. Their section is there in the phone app only. */
export const widgetsGroup: SettingsGroup = {
  id: 'widgets',
  section: 'widgets',
  label: 'Widgets',
  rows: { Widgets: 'home screen phone theme background calendar schedule tasks note quick action bar' },
  // In a browser there are no widgets: it goes without all of this.
  body: drawnLate(async () => (await import('./widget-settings.ts')).renderWidgetSettings, { isRare: true }),
};
