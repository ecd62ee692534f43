import { localNotices, reconcileSyncNotices, unreadNoticeCount } from '#device/notices.ts';
import { aheadOfUse } from '#foundation/ahead-of-use.ts';
import { Reads } from '#foundation/signals.ts';
import { registerLayer, whenShellStarts } from '#shell/layers.ts';
import type { ShellCore } from '#shell/shell-core.ts';

const panel = aheadOfUse(() => import('./bell-panel.ts'));

/** Shows or hides the notices. */
export function toggleBell(shell: ShellCore): void {
  void panel().then(({ toggleBellPanel }) => toggleBellPanel(shell));
}

/** How the bell looks: its mark, the text for it, and whether it is a warning. */
export function bellState(): { mark: string; words: string; warns: boolean } {
  const count = unreadNoticeCount();
  if (localNotices.warning) return { mark: '!', words: 'something needs fixing', warns: true };
  if (count > 0) return { mark: String(count), words: `${count} unread`, warns: false };
  return { mark: '', words: 'nothing new', warns: false };
}

whenShellStarts(() => {
  addEventListener('storage', ({ key }) => localNotices.followTabs(key));
});

// The data from which the notices about syncing were last created. While it is the same, a redraw skips them.
let last: { shell: ShellCore; reads: Reads } | undefined;

// This must not happen while the bell is drawn, because a new notice redraws the bell.
registerLayer((shell) => {
  const { store, sync, google } = shell;
  if (!sync || (last?.shell === shell && last.reads.hold)) return;
  last = { shell, reads: Reads.of(() => reconcileSyncNotices(store, sync, google)).reads };
});
