import { backendSettings } from '#cloud/backend-settings.ts';
import { isDemoHost } from '#foundation/build-settings.ts';
import type { SettingsGroup } from '#settings/settings-groups.ts';
import { syncCard } from './sync-card.ts';

/** A way to the account page, and below it the sync state of all channels. */
export const accountGroup: SettingsGroup = {
  id: 'account',
  section: 'connections',
  label: 'Your account',
  page: 'profile',
  isOffered: () => !isDemoHost() && backendSettings() !== undefined,
  summary: ({ sync }) => sync?.email ?? 'Not signed in',
  body: ({ sync, googleSync }) => sync && syncCard(sync, googleSync),
};
