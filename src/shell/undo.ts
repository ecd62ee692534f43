import type { ShellCore } from './shell-core.ts';

/** Takes back the newest step and tells what it was. */
export function undoNewest({
  store,
  rerender,
  toast,
}: Pick<ShellCore, 'store' | 'rerender' | 'toast'>): void {
  const label = store.undo();
  rerender();
  toast(label ? `Undone — ${label.toLowerCase()}.` : 'Nothing to undo.');
}
