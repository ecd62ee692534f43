import { safeLink } from '#foundation/safe-link.ts';
import { undoToast } from '#foundation/ui/toasts.ts';
import { type BellActions, framePieces } from './frame-pieces.ts';
import { routeTap } from './route-taps.ts';
import type { ShellCore } from './shell-core.ts';
import { syncNow } from './sync-now.ts';

/** Follows the link of a notice: a web address, something of the plan, or a page. */
function openNotice(shell: ShellCore, link: string): void {
  if (link.startsWith('https://')) {
    const address = safeLink(link);
    if (address) window.open(address, '_blank', 'noopener,noreferrer');
  } else if (/^(task|note):/.test(link)) routeTap(shell, link);
  else location.hash = link.replace(/^#/, '');
}

function decideCopies({ store, rerender }: ShellCore, remove: boolean): void {
  const count = store.decideGtaskCopies(remove);
  if (count === 0) return;
  rerender();
  const copies = count === 1 ? 'copy' : 'copies';
  undoToast(
    store,
    remove ? `${count} extra ${copies} will be deleted from Google Tasks` : 'Kept both',
    rerender,
  );
}

/** What the notices can ask for. */
export function bellActions(shell: ShellCore): BellActions {
  const { google, go, rerender } = shell;
  return {
    syncNow: () => void syncNow(shell),
    reconnectGoogle: google && (() => void google.reconnect().then(rerender, rerender)),
    signIn: () => go('profile'),
    open: (link) => openNotice(shell, link),
    settings: () => go('settings', 'notifications'),
    connections: () => go('settings', 'connections'),
    gtaskCopies: (remove) => decideCopies(shell, remove),
  };
}

/** Shows the notices, or hides them again. */
export function toggleBell(shell: ShellCore): void {
  if (shell.sync) framePieces.bell?.togglePanel(shell.sync, shell.google, bellActions(shell));
}

let drawAnew: (() => void) | undefined;

/** The bell, which keeps itself up to date. Notices come with an account. */
export function bellButton(shell: ShellCore): HTMLElement | undefined {
  const { bell } = framePieces;
  const { store, sync, google } = shell;
  if (!bell || !sync) return undefined;
  bell.refresh(store, sync, google, bellActions(shell));
  if (!drawAnew) bell.onChange(() => drawAnew?.());

  let button = bell.button(() => toggleBell(shell));
  drawAnew = () => {
    if (!button.isConnected) return;
    const before = button;
    button = bell.button(() => toggleBell(shell));
    before.replaceWith(button);
  };
  return button;
}
