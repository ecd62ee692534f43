import { recordById } from '#foundation/records.ts';
import { cutText } from '#foundation/text.ts';
import { actionToast } from '#foundation/ui/toasts.ts';
import type { PlanStore } from '#store/plan-store.ts';

const titleLength = 40;

/** Tells the owner of shared tasks that somebody else has deleted some, and offers to bring them back. */
export function offerDeletedTasks(store: PlanStore, who: string, taskIds: readonly string[]): void {
  const deleted = () => taskIds.filter((id) => store.isDeletedOnShare(id));
  const [first, ...others] = deleted();
  if (first === undefined) return;
  const title = cutText(recordById(store.data.tasks, first)?.title ?? '', titleLength);
  const more = others.length > 0 ? ` and ${others.length} more` : '';
  const bringBack = () =>
    store.batch('Brought back what was deleted', () => {
      for (const id of deleted()) store.returnSharedTask(id);
    });
  actionToast(`${who} has deleted “${title}”${more}.`, 'Bring back', bringBack, () => deleted().length > 0);
}
