import { reminderLink } from '#device/missed-reminders.ts';
import { safeLink } from '#foundation/safe-link.ts';
import { undoToast } from '#foundation/ui/toasts.ts';
import { showReminderAgain } from '#shell/reminders.ts';
import { routeTap } from '#shell/route-taps.ts';
import type { ShellCore } from '#shell/shell-core.ts';
import { syncNow } from '#shell/sync-now.ts';

/** Opens the link of a notice: a web address, a reminder, an item of the plan, a day in the calendar, or a page. */
export function openNotice(shell: ShellCore, link: string): void {
  if (link.startsWith('https://')) {
    const address = safeLink(link);
    if (address) window.open(address, '_blank', 'noopener,noreferrer');
  } else if (link.startsWith(reminderLink)) showReminderAgain(shell.store, link.slice(reminderLink.length));
  else if (/^(task|note):|^calendar\?|&task=/.test(link)) routeTap(shell, link);
  else shell.goRaw(link.replace(/^#/, ''));
}

/** Deletes or keeps the duplicates of some tasks that came from Google Tasks. */
export function decideCopies({ store }: ShellCore, remove: boolean): void {
  const count = store.decideGtaskCopies(remove);
  if (count === 0) return;
  const copies = count === 1 ? 'copy' : 'copies';
  undoToast(store, remove ? `${count} extra ${copies} will be deleted from Google Tasks` : 'Kept both');
}

/** An action that solves the problem of a notice. */
export interface NoticeFix {
  readonly label: string;
  /** Whether the action opens another page, so that the notices have to close. */
  readonly leaves?: boolean;
  run(): unknown;
}

/** The action for a notice, if there is one. */
export function noticeFix(
  shell: ShellCore,
  { type, text }: { type: string; text: string },
): NoticeFix | undefined {
  const { google, go } = shell;
  const reconnect = google && { label: 'Reconnect', run: () => google.reconnect() };
  switch (type) {
    case 'offline':
      return { label: 'Try now', run: () => syncNow(shell) };
    case 'sync-error':
      return { label: 'Retry', run: () => syncNow(shell) };
    case 'signin':
      return { label: 'Sign in', leaves: true, run: () => go('profile') };
    case 'google':
      if (text.includes('reconnecting')) return reconnect;
      return { label: 'Open Google Settings', leaves: true, run: () => go('settings', 'connections') };
    case 'google-off':
      return reconnect;
    default:
      return undefined;
  }
}
