import { dateKeyOf, relativeDay } from '#foundation/dates.ts';
import { computed } from '#foundation/signals.ts';
import { bindDropTarget } from '#foundation/ui/drop-targets.ts';
import { makeButton, makeDiv } from '#foundation/ui/element.ts';
import { openGlyphPicker } from '#foundation/ui/glyph-picker.ts';
import { removeButton } from '#foundation/ui/remove-button.ts';
import { showLightToast, undoToast } from '#foundation/ui/toasts.ts';
import type { BoardEntry } from '#plan/document/board-types.ts';
import { boardTitleOf } from '#plan/lists/board-reads.ts';
import { framePieces } from '#shell/frame-pieces.ts';
import { tellLostGoals } from '#shell/move-to-list.ts';
import type { ShellCore } from '#shell/shell-core.ts';
import { cells } from '#shell/shell-state.ts';
import { boardMark } from './marks.ts';
import { movableRow } from './movable-row.ts';
import { renameField } from './name-field.ts';
import { navRow } from './nav-row.ts';

const refusalMs = 5_000;

function iconButton({ store }: ShellCore, board: BoardEntry): HTMLButtonElement {
  const { kind, id, name, glyph, hue } = board;
  const title = glyph ? 'Change the icon' : 'Give it an icon';
  const button = makeButton(
    'side-icon',
    () =>
      openGlyphPicker(button, {
        value: glyph,
        hue,
        onPick: (picked) => store.setBoardGlyph(kind, id, picked ?? ''),
        onHue: (picked) => store.setBoardHue(kind, id, picked),
      }),
    boardMark(store.data, board),
  );
  button.title = title;
  button.ariaLabel = `${title} for ${name}`;
  return button;
}

function deleteButton(shell: ShellCore, board: BoardEntry): HTMLButtonElement {
  const { store, go } = shell;
  const button = makeButton(
    'side-act',
    () =>
      framePieces.confirmDeleteList(store, board.id, (refusal) => {
        if (refusal) {
          showLightToast(refusal, refusalMs);
          return;
        }
        if (shell.query === board.id) go('dashboard');
        undoToast(store, 'Deleted');
      }),
    '×',
  );
  button.title = 'Delete this list. It asks what to do with its tasks.';
  button.ariaLabel = `Delete ${board.name}`;
  return button;
}

function renderBoardRename({ store }: ShellCore, board: BoardEntry): HTMLInputElement {
  return renameField(
    board.name,
    'List name',
    (typed) => store.renameBoard(board.kind, board.id, typed),
    () => {
      cells.renamingBoardId = undefined;
    },
  );
}

/** The row of a list. It can be opened, renamed and given another icon, and tasks can be dropped on it. */
export function renderBoardRow(shell: ShellCore, board: BoardEntry): HTMLElement {
  const { store, go } = shell;
  const { id, name, kind, route } = board;
  const icon = iconButton(shell, board);
  const { isHere, isRenaming } = computed(() => ({
    isHere: shell.current === route && shell.query === id,
    isRenaming: cells.renamingBoardId === id,
  }));
  const open = navRow({
    className: 'board-open',
    label: name,
    title: `${name}. Drag to reorder, double-click to rename.`,
    on: isHere,
    onClick: () => go(route, id),
    onRename: () => {
      cells.renamingBoardId = id;
    },
  });
  const shared = framePieces.sharedMark?.(kind, id);
  if (shared) open.append(shared);

  const row = isRenaming
    ? makeDiv('nav-row board-row', icon, renderBoardRename(shell, board))
    : makeDiv('nav-row board-row', icon, open, deleteButton(shell, board));
  row.dataset.eventDrop = `list:${id}`;
  bindDropTarget(row, {
    kind: 'task',
    drop: (task) => {
      const says = `Moved to ${boardTitleOf(store.data, id)}`;
      tellLostGoals(store, [task.id], says, () => store.batch(says, () => store.moveTaskToList(task.id, id)));
    },
  });
  movableRow(row, id, 'board', isRenaming);
  return row;
}

/** The row of an archived list. */
export function renderArchivedBoardRow(shell: ShellCore, board: BoardEntry): HTMLElement {
  const { id, kind, name, route, archivedAt } = board;
  const title = `Bring ${name} back to the sidebar`;
  const bringBack = removeButton(title, () => shell.store.archiveBoard(kind, id, false), {
    className: 'side-act is-steady',
    title,
    face: '↩',
  });
  return makeDiv(
    'nav-row board-row is-away',
    navRow({
      mark: boardMark(shell.store.data, board, 14),
      label: name,
      title: archivedAt ? `Archived ${relativeDay(dateKeyOf(archivedAt))}` : 'Archived',
      on: shell.current === route && shell.query === id,
      onClick: () => shell.go(route, id),
    }),
    bringBack,
  );
}
