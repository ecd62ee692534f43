/*
 * Draws the page of one sidebar folder: its name, its actions, its direct sub-folders and a card
 * for each board in it. The page is built anew from the store on each draw, and the buttons change
 * the store or go to another page. Only whether the colours are open is kept outside the drawing,
 * in a signal that is reset when the page is left.
 */
import { hueTone } from '#foundation/hue-colours.ts';
import './folder-page.css';
import { recordById } from '#foundation/records.ts';
import { Signal } from '#foundation/signals.ts';
import { plural } from '#foundation/text.ts';
import { huePicker } from '#foundation/ui/colours.ts';
import { confirmButton } from '#foundation/ui/confirm-button.ts';
import { buildElement, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { renameableLabel } from '#foundation/ui/fields.ts';
import { renderGlyph } from '#foundation/ui/glyph.ts';
import { emptyText } from '#foundation/ui/page-text.ts';
import { undoToast } from '#foundation/ui/toasts.ts';
import type { BoardEntry, BoardFolder } from '#plan/document/board-types.ts';
import { boardColor } from '#plan/lists/board-colour.ts';
import { tasksOnBoard } from '#plan/lists/board-tasks.ts';
import { boardsInFolder } from '#plan/lists/folders.ts';
import type { PageContext } from '#shell/page-builders.ts';
import { onLeavePage, takeNewPageMark } from '#shell/shell-state.ts';
import { addBoardFolder } from '#shell/sidebar/board-folder.ts';
import { renderTaskRow } from '#tasks/row/task-row.ts';

/**
 * Limits for one card. What goes beyond them is given as a number, so nine open tasks show as six
 * rows and "3 more on the list."
 */
const mostTasks = 6;
const mostNotes = 3;
/**
 * Stands in for a folder without a hue. It is applied only when the hue is undefined, so a stored
 * 0 is kept.
 */
const plainHue = 215;

/**
 * Lives outside the page function, because a variable inside it would be lost when the page is
 * drawn again after the press. It is shared by all folders, hence the reset on leaving.
 */
const areHuesOpen = new Signal(false);
onLeavePage(() => {
  areHuesOpen.value = false;
});

const dot = (colour: string) =>
  buildElement('span', { class: 'folder-dot', style: { '--dot': colour }, 'aria-hidden': 'true' });

/** A card for a board, with its first open tasks. */
function folderCard({ store, go }: PageContext, board: BoardEntry): HTMLElement {
  const { kind, id, name, glyph, route } = board;
  const colour = boardColor(store.data, board);
  // Done tasks are neither shown nor counted. The text "Nothing open here." needs both no open
  // tasks and no notes, so a goal with a single note shows just that note.
  const open = tasksOnBoard(store.data, kind, id).filter(({ status }) => status === 'open');
  const notes = store.notesFor(kind, id);
  const head = makeButton(
    'folder-card-head',
    () => go(route, id),
    glyph ? renderGlyph(glyph, colour, 17) : dot(colour),
    buildElement('b', { class: 'folder-name' }, name),
    makeSpan('folder-kind', kind),
  );
  head.title = `Open ${name}`;
  return buildElement(
    'article',
    { class: 'folder-card task-rows' },
    head,
    open.slice(0, mostTasks).map((task) => renderTaskRow(store, task, { showWhen: true, showWhere: false })),
    open.length > mostTasks && makeDiv('folder-quiet', `${open.length - mostTasks} more on the list.`),
    notes.slice(0, mostNotes).map((note) => makeDiv('folder-quiet', note.title.trim() || 'Untitled')),
    notes.length > mostNotes &&
      makeDiv('folder-quiet', `and ${plural(notes.length - mostNotes, 'more note')}`),
    open.length + notes.length === 0 && makeDiv('folder-quiet', 'Nothing open here.'),
  );
}

function folderActions(context: PageContext, { id, hue = plainHue }: BoardFolder): HTMLElement {
  const { store, go } = context;
  const flipHues = () => {
    areHuesOpen.value = !areHuesOpen.value;
  };
  // Uses the same tone as the header of the page, so that the dot on the button matches it.
  const colour = makeButton('mini-btn', flipHues, dot(hueTone(hue, '62% 55%')), 'Color');
  colour.ariaExpanded = String(areHuesOpen.value);
  // The page of a deleted folder would only say that it is gone, so this moves on to Today. The
  // toast's callback goes there too, so undoing restores the folder without opening it.
  const remove = () => {
    store.deleteBoardFolder(id);
    go('today');
    undoToast(store, 'Deleted', () => go('today'));
  };
  return makeDiv(
    'folder-actions',
    colour,
    makeButton('mini-btn', () => addBoardFolder(context, id), '+ Sub-folder'),
    confirmButton({
      label: 'Delete folder',
      confirm: 'Delete it',
      title: 'A folder owns nothing. What is in it — lists and folders — moves up one level.',
      onConfirm: remove,
      key: `delete-folder:${id}`,
    }),
  );
}

/** The lists and goals in a folder of the sidebar. */
export function renderFolderPage(context: PageContext): HTMLElement {
  const { store, query, go } = context;
  // The query of the page is the id of the folder. An old address or a deleted folder finds
  // nothing and gets the message below.
  const folder = recordById(store.boardFolders, query);
  if (!folder) {
    return makeDiv(
      'view',
      buildElement('h1', { class: 'page-title' }, 'That folder is gone'),
      emptyText('It may have been removed. The lists that were in it are loose in the sidebar.'),
    );
  }
  const { id, name, hue = plainHue } = folder;
  const rename = (typed: string) => store.updateBoardFolder(id, { name: typed });
  // A pick of null, meaning no hue, is ignored: the folder keeps its colour and the colours stay
  // open. A real pick is stored and closes them.
  const paint = (picked: number | null) => {
    if (picked === null) return;
    store.updateBoardFolder(id, { hue: picked });
    areHuesOpen.value = false;
  };
  // Direct children only. Deeper folders are reached through the page of their own parent.
  const inner = store.boardFolders.filter(({ parentId }) => parentId === id);
  const boards = boardsInFolder(store.data, id);
  // Shows plain text until it is clicked, and then becomes a text field. That is why a newly made
  // folder is put into renaming by a click from code. Taking the mark uses it up, so later draws
  // don't start the renaming again.
  const title = renameableLabel(name, '', rename);
  // The page has to be in place before its name can take the focus.
  if (takeNewPageMark(id)) queueMicrotask(() => title.click());
  // Parts whose condition is false are left out. The closing hint appears only if there are
  // neither sub-folders nor boards, so a folder that holds just an empty sub-folder doesn't show
  // it.
  return makeDiv(
    'view',
    buildElement(
      'header',
      { class: 'folder-head', style: { '--dot': hueTone(hue, '62% 55%') } },
      makeDiv('folder-kind', 'Folder'),
      buildElement('h1', { class: 'page-title is-kept' }, title),
    ),
    folderActions(context, folder),
    areHuesOpen.value && makeDiv('folder-hues', huePicker({ value: hue, onPick: paint })),
    inner.length > 0 &&
      makeDiv(
        'folder-subs',
        inner.map((sub) =>
          makeButton(
            'mini-btn',
            () => go('folder', sub.id),
            dot(hueTone(sub.hue ?? plainHue, '58% 48%')),
            sub.name,
          ),
        ),
      ),
    boards.length > 0 &&
      makeDiv(
        'folder-cards',
        boards.map((board) => folderCard(context, board)),
      ),
    inner.length + boards.length === 0 &&
      emptyText('Nothing in it yet. Pick this folder in the settings of a list.'),
  );
}
