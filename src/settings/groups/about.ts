/*
 * Shows the links to the legal texts on one card, with the version of the terms as the group's
 * summary.
 */
import { settingsRow } from '#foundation/ui/side-window.ts';
import { settingsCard } from '#settings/settings-card.ts';
import type { SettingsGroup } from '#settings/settings-groups.ts';
import { legalLink } from '#shell/gates/terms-card.ts';
import { termsVersion } from '#shell/gates/terms-record.ts';

/**
 * The type of `path` comes from `legalLink`, so an address it doesn't accept fails to compile.
 */
function legalRow(path: Parameters<typeof legalLink>[0], name: string): HTMLElement {
  const link = legalLink(path, 'Open');
  link.className = 'mini-btn gs-link';
  // Both links read "Open", so the label tells screen readers which text is meant.
  link.ariaLabel = `Open ${name}`;
  return settingsRow(name, link);
}

/** The links to the terms of use and other legal texts. */
export const legalGroup: SettingsGroup = {
  id: 'legal',
  section: 'about',
  label: 'Terms and Privacy',
  summary: () => `Terms version ${termsVersion}`,
  body: () => settingsCard(legalRow('/terms', 'Terms of service'), legalRow('/privacy', 'Privacy policy')),
};
