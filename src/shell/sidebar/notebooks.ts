import { latest, placeOfId } from '#foundation/records.ts';
import { bindDropTarget, bindSortableDrop } from '#foundation/ui/drop-targets.ts';
import { type Child, makeDiv } from '#foundation/ui/element.ts';
import { buildIcon, iconPaths } from '#foundation/ui/icons.ts';
import type { Notebook } from '#plan/document/note-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { inCurrentSpace } from '#plan/lists/current-space.ts';
import { sharedInSpace } from '#plan/lists/spaces.ts';
import { notebookRoute } from '#plan/notes/notebook-route.ts';
import { framePieces, type IncomingShare } from '#shell/frame-pieces.ts';
import { notebookGlyph } from '#shell/notebook-glyph.ts';
import type { ShellCore } from '#shell/shell-core.ts';
import { cells } from '#shell/shell-state.ts';
import { movableRow } from './movable-row.ts';
import { nameField, openUnlessPressing } from './name-field.ts';
import { navRow } from './nav-row.ts';
import { sideHeading } from './section.ts';

const byOrder = (a: { order: number }, b: { order: number }) => a.order - b.order;

/** The notebooks of the current space, in order. */
export function shownNotebooks(plan: PlanDocument): Notebook[] {
  return plan.notepads.filter(({ spaceId }) => inCurrentSpace(plan, spaceId)).toSorted(byOrder);
}

/** The notebooks that others share with the person. */
export function sharedNotebooks({ store }: Pick<ShellCore, 'store'>): IncomingShare[] {
  const shares = framePieces.sharing?.(store)?.incoming() ?? [];
  return sharedInSpace(store.data, shares).filter((share) => share.board_kind === 'notebook');
}

/** Whether the current page shows a notebook, as pages or as cards. */
function isNotebookOpen({ current, query }: ShellCore, id: string): boolean {
  return current === 'notepad' ? query === id : current === 'notes' && query === `nb:${id}`;
}

function notebookRow(shell: ShellCore, notebook: Notebook): HTMLElement {
  const { store, go, toast } = shell;
  const { id, name } = notebook;
  const row = makeDiv(
    'nav-row notebook-row',
    navRow({
      mark: notebookGlyph(notebook, 16, 'i:book'),
      label: name,
      on: isNotebookOpen(shell, id),
      onClick: () => go(...notebookRoute(notebook)),
    }),
  );
  bindDropTarget(row, {
    kind: 'note',
    drop: (note) => {
      const says = `Filed in ${latest(store.data.notepads, notebook).name}`;
      store.batch(says, () => store.fileNote(note.id, id));
      toast(says);
    },
  });
  return movableRow(row, id, 'notebook');
}

/** Moves a notebook to a gap between the visible ones. There may be notebooks of other spaces between them. */
function moveNotebook({ store }: ShellCore, shown: readonly Notebook[], id: string, index: number) {
  const all = store.data.notepads.toSorted(byOrder);
  const placeOf = (notebook: Notebook | undefined) => (notebook ? placeOfId(all, notebook.id) : -1);
  const gap = index < shown.length ? placeOf(shown[index]) : placeOf(shown.at(-1)) + 1;
  const from = placeOfId(all, id);
  store.batch('Moved the notebook', () => store.moveNotepad(id, gap > from ? gap - 1 : gap));
}

function newNotebook({ store, go, sidebar }: ShellCore): HTMLElement {
  if (!cells.namingNotebook) {
    return navRow({
      mark: buildIcon(iconPaths.plus, 16),
      label: 'New notebook',
      className: 'nav-new',
      onClick: () => {
        cells.namingNotebook = true;
      },
    });
  }
  const field = nameField({
    placeholder: 'Notebook name',
    label: 'Notebook name',
    onDone: (name, isLeft) => {
      cells.namingNotebook = false;
      if (!name) return;
      const notebook = store.batch('Added a notebook', () => store.addNotepad(name));
      const open = () => {
        go(...notebookRoute(notebook));
        // The field is gone, so the focus moves to the new notebook.
        setTimeout(() => sidebar.querySelector<HTMLElement>('.notebook-row [aria-current="page"]')?.focus());
      };
      if (isLeft) openUnlessPressing(open);
      else open();
    },
  });
  return makeDiv('side-new', field);
}

/** The sidebar for notes, with the person's own and the shared notebooks. */
export function renderNotebooks(shell: ShellCore): Child {
  const { store, current, query, go } = shell;
  const notebooks = shownNotebooks(store.data);
  const list = makeDiv(
    'side-level',
    notebooks.map((notebook) => notebookRow(shell, notebook)),
  );
  bindSortableDrop(list, '.notebook-row', {
    kind: 'notebook',
    drop: ({ id }, index) => moveNotebook(shell, notebooks, id, index),
  });
  const shared = sharedNotebooks(shell);
  return [
    navRow({
      mark: buildIcon(iconPaths.tabNotes, 16),
      label: 'All notes',
      on: current === 'notes' && !query,
      onClick: () => go('notes'),
    }),
    sideHeading('Notebooks'),
    list,
    newNotebook(shell),
    shared.length > 0 && sideHeading('Shared'),
    shared.map(({ id, name, owner_email }) =>
      navRow({
        mark: buildIcon(iconPaths.people, 16),
        label: name || 'Notebook',
        title: `${name || 'Notebook'} — shared by ${owner_email || 'someone'}`,
        on: current === 'shared' && query === id,
        onClick: () => go('shared', id),
      }),
    ),
  ];
}
