import { dropSettledReminders } from '#device/missed-reminders.ts';
import { localNotices, reconcileSyncNotices, unreadNoticeCount } from '#device/notices.ts';
import { aheadOfUse } from '#foundation/ahead-of-use.ts';
import { Reads } from '#foundation/reads.ts';
import { registerLayer, whenShellStarts } from '#shell/layers.ts';
import type { ShellCore } from '#shell/shell-core.ts';
import { drawBetweenFields } from '#shell/typing.ts';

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

let stopFollowing: (() => void) | undefined;

/** Draws anew what shows notices once whatever has changed them is over: that may be a drawing itself. */
function followNotices({ follow }: ShellCore): void {
  const draw = drawBetweenFields(follow);
  let isDue = false;
  stopFollowing?.();
  stopFollowing = localNotices.onChange(() => {
    if (isDue) return;
    isDue = true;
    queueMicrotask(() => {
      isDue = false;
      draw();
    });
  });
}

whenShellStarts((shell) => {
  followNotices(shell);
  addEventListener('storage', ({ key }) => localNotices.followTabs(key));
});

/** Runs after a drawing only if something has changed that it read the last time: most drawings cost it nothing. */
function whenChanged(run: (shell: ShellCore) => void): (shell: ShellCore) => void {
  let last: { shell: ShellCore; reads: Reads } | undefined;
  return (shell) => {
    if (last?.shell === shell && last.reads.hold) return;
    last = { shell, reads: Reads.of(() => run(shell)).reads };
  };
}

registerLayer(
  whenChanged(({ store, sync, google }) => {
    if (sync) reconcileSyncNotices(store, sync, google);
  }),
);
registerLayer(whenChanged(({ store }) => dropSettledReminders(store)));
