import { drawnLate } from '#foundation/ui/late.ts';
import type { SettingsGroup } from '#settings/settings-groups.ts';

/** The home-screen widgets on this phone. The section exists only in the phone app. */
export const widgetsGroup: SettingsGroup = {
  id: 'widgets',
  section: 'widgets',
  label: 'Widgets',
  // This code is only needed in the phone app, so browsers never load it.
  body: drawnLate(async () => (await import('./widget-settings.ts')).renderWidgetSettings, { isRare: true }),
};
