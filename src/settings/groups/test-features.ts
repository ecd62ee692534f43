import { switchRow } from '#foundation/ui/setting-rows.ts';
import { experimentalOn } from '#plan/settings/test-features.ts';
import { settingsCard } from '#settings/settings-card.ts';
import { changeSettings, type SettingsGroup } from '#settings/settings-groups.ts';

/** Features that are still being developed, for people who may try them. */
export const testFeaturesGroup: SettingsGroup = {
  id: 'experimental',
  section: 'experimental',
  label: 'Test features',
  summary: ({ store }) => (experimentalOn(store.data) ? 'Yes' : 'No'),
  body(context) {
    const on = experimentalOn(context.store.data);
    const flip = () => changeSettings(context, { experimental: !on });
    return settingsCard(switchRow({ label: 'Show test features', on, flip }));
  },
};
