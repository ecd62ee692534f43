import { buildSwitchSelect } from '#foundation/ui/choices.ts';
import { switchRow } from '#foundation/ui/setting-rows.ts';
import { explainedRow, settingsCard } from '#settings/settings-card.ts';
import { changeSettings, type SettingsContext, type SettingsGroup } from '#settings/settings-groups.ts';
import { productEmails, setProductEmails } from './product-emails.ts';

function emailRow({ sync, redraw }: SettingsContext): HTMLElement | undefined {
  const on = sync ? productEmails(sync, redraw) : null;
  if (!sync || on === null) return undefined;
  const label = 'Email me product updates';
  return explainedRow(
    label,
    'New features and changes, now and then.',
    buildSwitchSelect({ label, on, flip: () => void setProductEmails(sync, !on, redraw) }),
  );
}

/** What the bell tells, and what is e-mailed. */
export const bellGroup: SettingsGroup = {
  id: 'bell',
  section: 'notifications',
  label: 'Sharing and sync',
  rows: {
    'Show sync problems': 'bell notices offline google error warning',
    'Email me product updates': 'mail newsletter announcements news unsubscribe',
  },
  summary: ({ store }) =>
    store.data.settings.noticeSyncProblems === false ? 'Sync problems hidden' : 'Sync problems shown',
  body(context) {
    const on = context.store.data.settings.noticeSyncProblems !== false;
    const flip = () => changeSettings(context, { noticeSyncProblems: !on });
    return settingsCard(switchRow({ label: 'Show sync problems', on, flip }), emailRow(context));
  },
};
