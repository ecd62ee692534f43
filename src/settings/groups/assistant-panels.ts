import { renderCheckInSettings } from '#assistant/check-ins/check-in-times.ts';
import { renderRoutines } from '#assistant/check-ins/routines.ts';
import { renderAccessLevels, renderPrivateItems } from '#assistant/settings/access-editors.ts';
import {
  renderAssistantPersona,
  renderInstructionsEditor,
} from '#assistant/settings/instructions-and-tone.ts';
import { configSectionHead } from '#foundation/ui/setting-rows.ts';
import { experimentalOn } from '#plan/settings/test-features.ts';
import { settingsCard } from '#settings/settings-card.ts';
import type { SettingsGroup } from '#settings/settings-groups.ts';
import { assistantOffered } from '#shell/assistant-offered.ts';
import { buttonSetting, suggestionsCard } from './assistant.ts';

// These settings exist only if the Assistant is available to the person.
const panel = { section: 'coach', isOffered: assistantOffered };

/** The name, the tone and the instructions of the Assistant. */
export const usagePanel: SettingsGroup = {
  ...panel,
  id: 'usage',
  panel: 'Usage',
  label: 'Usage and instructions',
  body: (context) => [
    settingsCard(renderInstructionsEditor(context.store)),
    settingsCard(renderAssistantPersona(context.store)),
    buttonSetting(context),
  ],
};

/** What the Assistant may see and change. */
export const accessPanel: SettingsGroup = {
  ...panel,
  id: 'access',
  panel: 'Access',
  label: 'Access to content',
  body: ({ store }) => [
    settingsCard(configSectionHead('What Assistant can do'), renderAccessLevels(store)),
    settingsCard(renderPrivateItems(store)),
  ],
};

/** The check-ins that the Assistant starts by itself. */
export const routinesPanel: SettingsGroup = {
  ...panel,
  id: 'routines',
  panel: 'Check-ins',
  label: 'Check-ins',
  body: ({ store }) => settingsCard(renderRoutines(store)),
};

/** The suggestions that the Assistant makes by itself. */
export const suggestionsPanel: SettingsGroup = {
  ...panel,
  id: 'suggesting',
  panel: 'Suggestions',
  label: 'Suggestions',
  body: suggestionsCard,
};

/** The times at which the Assistant asks about goals and projects. */
export const checkInTimesGroup: SettingsGroup = {
  id: 'checkins',
  section: 'coach',
  label: 'Assistant check-ins',
  isOffered: (plan) => assistantOffered(plan) && experimentalOn(plan),
  summary: ({ store }) => (store.checkInPrefs.enabled ? 'On' : 'Off'),
  body: ({ store }) => settingsCard(renderCheckInSettings(store)),
};
