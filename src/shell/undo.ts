import { getShareEngine } from '#cloud/sharing/current-share-engine.ts';
import { recordById } from '#foundation/records.ts';
import type { ShellCore } from './shell-core.ts';

/** Whether the address names something that the plan has. */
function showsRecord({ store, query }: Pick<ShellCore, 'store' | 'query'>): boolean {
  const { lists, goals, pillars, dashboards, notepads, boardFolders } = store.data;
  const id = query.replace(/^nb:/, '');
  return [lists, goals, pillars, dashboards, notepads, boardFolders].some(
    (records) => recordById<{ id: string }>(records, id) !== undefined,
  );
}

const sayUndone = (label: string | undefined): string =>
  label ? `Undone — ${label.slice(0, 1).toLowerCase()}${label.slice(1)}.` : 'Nothing to undo.';

// The newest change that has a way back of its own.
let ownUndo: { at: number; takeBack: () => boolean } | undefined;

/**
 * Notes that something was changed that has a way back of its own, as a text has. While nothing was done since, that is
 * what Ctrl+Z takes back, also outside of it. The callback tells whether it did.
 */
export function noteOwnUndo(takeBack: () => boolean): void {
  ownUndo = { at: performance.now(), takeBack };
}

/**
 * Takes back the newest step, be it in the plan or in what others share, and tells what it was. The page of something
 * that was just made goes with it; what was written in that meanwhile can be had back.
 */
export function undoNewest(shell: Pick<ShellCore, 'store' | 'current' | 'query' | 'go' | 'toast'>): void {
  const { store, current, query, go, toast } = shell;
  const sharing = getShareEngine();
  const shared = sharing?.lastUndo;
  const stepAt = store.lastUndo?.at ?? 0;
  if (ownUndo && ownUndo.at > Math.max(stepAt, shared?.at ?? 0) && ownUndo.takeBack()) return;
  if (sharing && shared && shared.at > stepAt) {
    toast(sayUndone(sharing.undoThis(shared)));
    return;
  }
  const hadRecord = showsRecord(shell);
  const lay = store.trash.length;
  const label = store.undo();
  const work = store.trash.length > lay ? store.trash[0] : undefined;
  const isPageGone = hadRecord && !showsRecord(shell);
  if (isPageGone) go('today');
  const text = sayUndone(label);
  if (!work) {
    toast(text);
    return;
  }
  toast(text, 'Put it back', () => {
    store.restoreFromTrash(work.id);
    if (isPageGone) go(current, query);
  });
}
