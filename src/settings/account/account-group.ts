import { backendSettings } from '#cloud/backend-settings.ts';
import { isDemoHost } from '#foundation/build-settings.ts';
import { makeButton } from '#foundation/ui/element.ts';
import { explainedRow, settingsCard } from '#settings/settings-card.ts';
import type { SettingsGroup } from '#settings/settings-groups.ts';
import { syncLine } from './sync-status.ts';

/** The sync state of the plan, and a link to the account page. */
export const accountGroup: SettingsGroup = {
  id: 'account',
  section: 'connections',
  label: 'Your account',
  isOffered: () => !isDemoHost() && backendSettings() !== undefined,
  rows: {
    'Your account':
      'profile my name picture change email password sign in two-step two factor security delete account',
    Sync: 'offline saved devices status',
  },
  summary: ({ sync }) => sync?.email ?? 'Not signed in',
  body: ({ sync, go }) =>
    settingsCard(
      explainedRow(
        'Account',
        'Your name and picture, how you sign in, and your data.',
        makeButton('mini-btn', () => go('profile'), 'Open'),
      ),
      sync && explainedRow('Sync', syncLine(sync), undefined),
    ),
};
