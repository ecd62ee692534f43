import { unreadNoticeCount } from '#device/notices.ts';
import type { IconName } from '#foundation/ui/icons.ts';
import { toggleBell } from '#shell/bell/bell.ts';
import { signOut } from '#shell/rail/account-button.ts';
import type { ShellCore } from '#shell/shell-core.ts';
import { syncNow } from '#shell/sync-now.ts';
import { modeTable } from '#shell/tables/modes.ts';
import { isModeTab, railItemLabels } from '#shell/tables/tabs.ts';
import { phoneTabs } from './phone-tabs.ts';

/** An entry of the sheet behind the person's picture. */
export interface PhoneMenuItem {
  readonly label: string;
  readonly icon: IconName;
  readonly on?: boolean;
  /** Whether something there needs attention. */
  readonly dot?: boolean;
  /** Whether the sync state is shown beside the entry. */
  readonly sync?: boolean;
  /** Whether there is a line above the entry. */
  readonly apart?: boolean;
  go(): void;
}

/** The account, and the tabs that don't fit into the tab bar. */
export function phoneMenu(shell: ShellCore): PhoneMenuItem[] {
  const { more, coach } = phoneTabs(shell);
  const { current, sync } = shell;
  const page = (id: string, label: string, icon: IconName): PhoneMenuItem => ({
    label,
    icon,
    on: current === id,
    go: () => shell.go(id),
  });

  const items: PhoneMenuItem[] = more.filter(isModeTab).flatMap((id) => {
    const mode = modeTable.find((each) => each.id === id);
    if (!mode || id === 'coach') return [];
    const go = () => shell.go(shell.topPage(id, mode.home));
    return { label: railItemLabels[id] ?? mode.label, icon: mode.icon, on: shell.mode === id, go };
  });
  if (shell.allowed('profile')) items.push(page('profile', 'Account', 'account'));
  if (more.includes('settings')) items.push(page('settings', 'Global Settings', 'gear'));
  if (more.includes('alerts')) {
    const dot = unreadNoticeCount() > 0;
    items.push({ label: 'Notifications', icon: 'bell', dot, go: () => toggleBell(shell) });
  }
  if (more.includes('coach')) items.push({ label: 'Assistant', icon: 'assistant', go: coach.open });
  if (more.includes('sync')) {
    items.push({ label: 'Sync now', icon: 'sync', sync: true, go: () => void syncNow(shell) });
  }
  if (more.includes('help')) items.push(page('start', 'Help', 'help'));
  if (more.includes('trash')) items.push(page('trash', 'Trash', 'trash'));
  if (sync?.email) items.push({ label: 'Sign out', icon: 'signOut', apart: true, go: () => signOut(shell) });
  return items;
}
