import { recordById } from '#foundation/records.ts';
import type { ShellCore } from './shell-core.ts';

/** Whether the record in the address exists. */
function showsRecord({ store, query }: Pick<ShellCore, 'store' | 'query'>): boolean {
  const { lists, goals, pillars, dashboards, notepads, boardFolders } = store.data;
  const id = query.replace(/^nb:/, '');
  return [lists, goals, pillars, dashboards, notepads, boardFolders].some(
    (records) => recordById<{ id: string }>(records, id) !== undefined,
  );
}

const sayUndone = (label: string | undefined): string =>
  label ? `Undone — ${label.charAt(0).toLowerCase()}${label.slice(1)}.` : 'Nothing to undo.';

// The latest change with its own way to be undone.
let ownUndo: { at: number; takeBack: () => boolean } | undefined;

/**
 * Registers a change that has its own way to be undone, such as one within a text. As long as nothing else was changed
 * since, Ctrl+Z undoes it, even outside the text. `takeBack` returns whether it has undone anything.
 */
export function noteOwnUndo(takeBack: () => boolean): void {
  ownUndo = { at: performance.now(), takeBack };
}

/**
 * Undoes the latest step and shows a toast. If this removes the item on the current page, Today is opened. The toast offers to put back what the step had added.
 */
export function undoNewest(shell: Pick<ShellCore, 'store' | 'current' | 'query' | 'go' | 'toast'>): void {
  const { store, current, query, go, toast } = shell;
  if (ownUndo && ownUndo.at > (store.lastUndo?.at ?? 0) && ownUndo.takeBack()) return;
  const hadRecord = showsRecord(shell);
  const lay = store.trash.length;
  const label = store.undo();
  const removed = store.trash.length > lay ? store.trash[0] : undefined;
  const isPageGone = hadRecord && !showsRecord(shell);
  if (isPageGone) go('today');
  const text = sayUndone(label);
  if (!removed) {
    toast(text);
    return;
  }
  const putBack = () => {
    store.restoreFromTrash(removed.id);
    if (isPageGone) go(current, query);
  };
  toast(text, 'Put it back', putBack, () => recordById(store.trash, removed.id) !== undefined);
}
