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

/** Takes back the newest step and tells what it was. The page of something that was just made goes with it. */
export function undoNewest(shell: Pick<ShellCore, 'store' | 'query' | 'go' | 'rerender' | 'toast'>): void {
  const { store, go, rerender, toast } = shell;
  const hadRecord = showsRecord(shell);
  const label = store.undo();
  if (hadRecord && !showsRecord(shell)) go('today');
  else rerender();
  toast(label ? `Undone — ${label.toLowerCase()}.` : 'Nothing to undo.');
}
