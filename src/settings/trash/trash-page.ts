import './trash-page.css';
import { releaseImage } from '#cloud/image-store.ts';
import { dateKeyOf, relativeDay } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import { confirmButton } from '#foundation/ui/confirm-button.ts';
import { buildElement, makeButton, makeDiv, makeGroup } from '#foundation/ui/element.ts';
import { emptyText } from '#foundation/ui/page-text.ts';
import { listedTrash, trashKindText } from '#plan/changes/trash.ts';
import type { TrashEntry } from '#plan/document/change-types.ts';
import { collectImageIdsInUse } from '#plan/document/images-in-use.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { listLabelById } from '#plan/lists/owned-lists.ts';
import { leavesOutOfSpace } from '#plan/lists/spaces.ts';
import type { PageContext } from '#shell/page-builders.ts';
import { drawStretches } from '#tasks/row/long-lists.ts';

const usualRowPx = 60;

/** Deletes items for good, together with pictures that nothing else shows. */
function deleteForGood({ store }: PageContext, remove: () => void): void {
  const shown = collectImageIdsInUse(store.data);
  remove();
  const left = new Set(collectImageIdsInUse(store.data));
  for (const id of shown) if (!left.has(id)) releaseImage(id);
}

const idsOf = ({ changes }: TrashEntry) =>
  changes.flatMap((change) => (change.k === 'item' ? change.id : []));

/** The list or notebook that holds what was restored. A list or notebook itself is in none. */
function homeName(plan: PlanDocument, entry: TrashEntry): string | undefined {
  const { kind } = entry;
  const ids = idsOf(entry);
  const first = <Item extends { id: string }>(records: Item[]) => records.find(({ id }) => ids.includes(id));
  if (kind === 'task') return listLabelById(plan, first(plan.tasks)?.listId);
  return kind === 'note' ? recordById(plan.notepads, first(plan.notes)?.notebookId)?.name : undefined;
}

function entryRow(entry: TrashEntry, context: PageContext): HTMLElement {
  const { store, toast } = context;
  const { id, title, count, deletedAt } = entry;
  const restore = () => {
    const isBack = store.restoreFromTrash(id);
    const home = homeName(store.data, entry);
    const where = `${home ? ` to ${home}` : ''}${leavesOutOfSpace(store.data, idsOf(entry)) ? ', outside this space' : ''}`;
    if (isBack) toast(`${trashKindText(entry)} restored${where}`);
  };
  const deleteForever = () => {
    deleteForGood(context, () => store.deleteFromTrash(id));
  };
  const row = buildElement(
    'div',
    { class: 'trash-row wrap-row', role: 'listitem', dataset: { record: `trash:${id}` } },
    makeDiv(
      'trash-words',
      makeDiv('trash-note', trashKindText(entry)),
      makeDiv('trash-title', count > 1 ? `${title} and ${count - 1} more` : title),
      makeDiv('trash-note', relativeDay(dateKeyOf(deletedAt))),
    ),
    makeGroup(
      'trash-ways wrap-row',
      title,
      makeButton('mini-btn', restore, 'Restore'),
      confirmButton({
        label: 'Delete forever',
        confirm: 'Delete for good',
        className: 'text-btn trash-forever',
        key: `trash:${id}`,
        onConfirm: deleteForever,
      }),
    ),
  );
  return row;
}

/** The page with everything that was deleted in the last 30 days. All of it can be restored. */
export function renderTrashPage(context: PageContext): HTMLElement {
  const { store } = context;
  const entries = listedTrash(store.data);
  const emptyButton = () =>
    confirmButton({
      label: 'Empty trash',
      confirm: 'Delete all for good',
      title: 'Everything here is deleted for good.',
      onConfirm: () => deleteForGood(context, () => store.emptyTrash()),
    });
  return makeDiv(
    'view trash-page',
    makeDiv(
      'trash-head wrap-row',
      buildElement('h1', { class: 'page-title' }, 'Trash'),
      entries.length > 0 && emptyButton(),
    ),
    entries.length > 0
      ? buildElement(
          'div',
          { role: 'list' },
          drawStretches(
            'trash',
            entries,
            (some) => some.map((entry) => entryRow(entry, context)),
            usualRowPx,
          ),
        )
      : emptyText('Trash is empty.'),
  );
}
