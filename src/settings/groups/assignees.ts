/*
 * Describes the settings group for custom assignees: a summary that counts them, and a body that
 * puts their editor into a settings card. A plan without a list of assignees counts as having
 * none.
 */
import { plural } from '#foundation/text.ts';
import { settingsCard } from '#settings/settings-card.ts';
import type { SettingsGroup } from '#settings/settings-groups.ts';
import { renderAssigneeSettings } from '#sharing/people/assignee-settings.ts';

/** The custom assignees, who have no account. */
export const assigneesGroup: SettingsGroup = {
  id: 'assignees',
  section: 'assignees',
  label: 'Custom assignees',
  summary({ store }) {
    const { length } = store.data.settings.assignees ?? [];
    return length > 0 ? plural(length, 'assignee') : 'None yet';
  },
  body: ({ store }) => settingsCard(renderAssigneeSettings(store)),
};
