import type { SettingsGroup } from '#settings/settings-groups.ts';
import { placeFor } from '#shell/place-for.ts';

let screen: typeof import('./widget-settings.ts') | undefined;

// In a browser there are no widgets: it goes without all of this.
async function load(): Promise<void> {
  screen = await import('./widget-settings.ts');
}

/** The home-screen widgets on this phone. Their section is there in the phone app only. */
export const widgetsGroup: SettingsGroup = {
  id: 'widgets',
  section: 'widgets',
  label: 'Widgets',
  rows: { Widgets: 'home screen phone theme background calendar schedule tasks note quick action bar' },
  body: (context) => (screen ? screen.renderWidgetSettings(context) : placeFor(load)),
};
