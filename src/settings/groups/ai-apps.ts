import { aiAppsSummary, renderAiApps } from '#assistant/apps/ai-apps.ts';
import { hasServerPart } from '#foundation/server-address.ts';
import { settingsCard } from '#settings/settings-card.ts';
import type { SettingsGroup } from '#settings/settings-groups.ts';

/** The AI apps of others that may read the plan, or change it. */
export const aiAppsGroup: SettingsGroup = {
  id: 'aiapps',
  section: 'connections',
  label: 'AI apps',
  isOffered: () => hasServerPart('oauth'),
  rows: { 'AI apps': 'connect mcp claude chatgpt gemini grok muse agent terminal access disconnect undo' },
  summary: ({ sync }) => aiAppsSummary(sync),
  body: ({ store, sync }) => settingsCard(renderAiApps(store, sync)),
};
