import { localNotices, reconcileSyncNotices, unreadNoticeCount } from '#device/notices.ts';
import { aheadOfUse } from '#foundation/ahead-of-use.ts';
import { Reads } from '#foundation/reads.ts';
import { registerLayer, whenShellStarts } from '#shell/layers.ts';
import type { ShellCore } from '#shell/shell-core.ts';

const panel = aheadOfUse(() => import('./bell-panel.ts'));

/** Shows the notices, or hides them again. */
export function toggleBell(shell: ShellCore): void {
  void panel().then(({ toggleBellPanel }) => toggleBellPanel(shell));
}

/** What the bell says by its looks. */
export function bellState(): { mark: string; words: string; warns: boolean } {
  const count = unreadNoticeCount();
  if (localNotices.warning) return { mark: '!', words: 'something needs fixing', warns: true };
  if (count > 0) return { mark: String(count), words: `${count} unread`, warns: false };
  return { mark: '', words: 'nothing new', warns: false };
}

whenShellStarts(() => {
  addEventListener('storage', ({ key }) => localNotices.followTabs(key));
});

// What the notices about syncing were last made of: while that is as it was, a drawing costs them nothing.
let last: { shell: ShellCore; reads: Reads } | undefined;

// Not while the bell is drawn, which a notice that this raises has drawn again.
registerLayer((shell) => {
  const { store, sync, google } = shell;
  if (!sync || (last?.shell === shell && last.reads.hold)) return;
  last = { shell, reads: Reads.of(() => reconcileSyncNotices(store, sync, google)).reads };
});
