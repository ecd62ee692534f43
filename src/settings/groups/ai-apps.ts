import { aiAppsSummary, renderAiApps } from '#assistant/apps/ai-apps.ts';
import { renderPrivateItems } from '#assistant/settings/access-editors.ts';
import { hasServerPart } from '#foundation/server-address.ts';
import { settingsCard } from '#settings/settings-card.ts';
import type { SettingsGroup } from '#settings/settings-groups.ts';
import { assistantOffered } from '#shell/assistant-offered.ts';

/** The external AI apps that may read or change the plan. */
export const aiAppsGroup: SettingsGroup = {
  id: 'aiapps',
  section: 'connections',
  label: 'AI apps',
  isOffered: () => hasServerPart('oauth'),
  summary: ({ sync }) => aiAppsSummary(sync),
  body: ({ store, sync }) => settingsCard(renderAiApps(store, sync)),
};

/** The items that AI apps can't see. If the Assistant is available, these are set together with its own access. */
export const privateItemsGroup: SettingsGroup = {
  id: 'private',
  section: 'connections',
  label: 'Private items',
  isOffered: (plan) => hasServerPart('oauth') && !assistantOffered(plan),
  body: ({ store }) => settingsCard(renderPrivateItems(store)),
};
