import './trash-page.css';
import { dateKeyOf, relativeDay } from '#foundation/dates.ts';
import { confirmButton } from '#foundation/ui/confirm-button.ts';
import { buildElement, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { emptyText } from '#foundation/ui/page-text.ts';
import { trashKindText } from '#plan/changes/trash.ts';
import type { TrashEntry } from '#plan/document/change-types.ts';
import { type PageContext, registerPages } from '#shell/page-builders.ts';

function entryRow(entry: TrashEntry, { store, toast, rerender }: PageContext): HTMLElement {
  const { id, title, count, deletedAt } = entry;
  const restore = () => {
    const isBack = store.restoreFromTrash(id);
    rerender();
    if (isBack) toast(`${trashKindText(entry)} restored`);
  };
  const remove = () => {
    store.deleteFromTrash(id);
    rerender();
  };
  return buildElement(
    'li',
    { class: 'trash-row', dataset: { record: `trash:${id}` } },
    makeDiv(
      'trash-words',
      makeDiv('trash-title', count > 1 ? `${title} and ${count - 1} more` : title),
      makeDiv('trash-note', `${trashKindText(entry)} · ${relativeDay(dateKeyOf(deletedAt))}`),
    ),
    makeDiv(
      'trash-ways',
      makeButton('mini-btn', restore, 'Restore'),
      confirmButton({
        label: 'Delete forever',
        confirm: 'Delete for good',
        className: 'trash-forever',
        key: `trash:${id}`,
        onConfirm: remove,
      }),
    ),
  );
}

/** What was deleted in the last 30 days, each with the way back. */
function renderTrashPage(context: PageContext): HTMLElement {
  const { store, rerender } = context;
  const entries = store.trash;
  const emptyButton = () =>
    confirmButton({
      label: 'Empty trash',
      confirm: 'Delete all for good',
      title: 'Everything here is deleted for good.',
      onConfirm: () => {
        store.emptyTrash();
        rerender();
      },
    });
  return makeDiv(
    'view trash-page',
    makeDiv(
      'trash-head',
      buildElement('h1', { class: 'page-title' }, 'Trash'),
      entries.length > 0 && emptyButton(),
    ),
    entries.length > 0
      ? buildElement(
          'ul',
          { class: 'trash-list' },
          entries.map((entry) => entryRow(entry, context)),
        )
      : emptyText('Trash is empty.'),
  );
}

registerPages({ trash: renderTrashPage });
