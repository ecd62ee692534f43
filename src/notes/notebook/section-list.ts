/*
 * Draws the sections and pages of a notebook, either as a list at the side or as tabs with the
 * pages below, and handles opening, adding, renaming, moving and deleting them. Each build reads
 * the workspace and the shared values of `notebook-state`; presses and drops change the store or
 * those values, not the elements drawn here. Whatever opens another page goes through
 * `workspace-parts`, which saves the text of the open one first. Sections and pages share the drag
 * kind `note`, so a page can be dropped between other pages or on a section.
 */
import './section-list.css';
import { dateKeyOf, relativeDay } from '#foundation/dates.ts';
import { hueColor } from '#foundation/hue-colours.ts';
import { confirmButton } from '#foundation/ui/confirm-button.ts';
import { bindDropTarget, bindSortableDrop } from '#foundation/ui/drop-targets.ts';
import { buildElement, type Child, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { isPhoneWidth } from '#foundation/ui/screen-mode.ts';
import { showPlainToast, undoToast } from '#foundation/ui/toasts.ts';
import { fileNoteIn } from '#notes/window/filing.ts';
import type { Note, NotebookSection } from '#plan/document/note-types.ts';
import { pageDisplayTitle } from '#plan/notes/note-title.ts';
import { movableRow } from '#shell/sidebar/movable-row.ts';
import { renameField } from '#shell/sidebar/name-field.ts';
import { begunPage, forgetNotebookPage, renamedSection, unfoldedSections } from './notebook-state.ts';
import { keepListScroll } from './page-list-scroll.ts';
import {
  addNotebookPage,
  addSection,
  openSection,
  renamingKey,
  saveOpenPage,
  type Workspace,
} from './workspace-parts.ts';

/**
 * An id that `findPage` doesn't find counts as not being of this notebook.
 */
const isOfNotebook = ({ store, notebook }: Workspace, noteId: string): boolean =>
  store.findPage(noteId)?.pad.id === notebook.id;

/** Moves a dragged page to a position in a section. The last page of a section can't be moved away. */
function movePage(workspace: Workspace, noteId: string, sectionId: string, position: number): void {
  const { store, section, page } = workspace;
  // Records the open page by its id before the order changes. Otherwise a page that is open just
  // because it is the first could give way to the one that becomes first. This also saves its
  // text.
  if (section && page) openSection(workspace, section.id, page.id);
  const isMoved = store.batch('Moved a page', () => store.movePage(noteId, sectionId, position));
  if (!isMoved) showPlainToast('A section keeps at least one page');
}

/** Makes a section accept dropped notes: pages of this notebook are moved there, and other notes are filed there. */
function takeNotes(workspace: Workspace, element: HTMLElement, section: NotebookSection): void {
  const { store, notebook } = workspace;
  bindDropTarget(element, {
    kind: 'note',
    drop: (note) => {
      if (isOfNotebook(workspace, note.id)) {
        // The position is the number of pages there, so a page from another section lands at the
        // end: behind three pages, it gets position 3.
        movePage(workspace, note.id, section.id, store.sectionPages(section.id).length);
      } else fileNoteIn(store, note, notebook.id, section.id);
    },
  });
}

function pageEntry(workspace: Workspace, sectionId: string, page: Note): HTMLElement {
  const isOpen = page.id === workspace.page?.id;
  // A page without `updatedAt` shows the day it was created.
  const entry = makeButton(
    isOpen ? 'np-page on' : 'np-page',
    () => openSection(workspace, sectionId, page.id),
    makeSpan('np-page-name', pageDisplayTitle(page)),
    makeSpan('np-page-when', relativeDay(dateKeyOf(page.updatedAt ?? page.createdAt))),
  );
  if (isOpen) entry.ariaCurrent = 'page';
  return movableRow(entry, page.id, 'note');
}

/** The pages of a section, which can be opened and reordered. */
function pageList(workspace: Workspace, sectionId: string): HTMLElement {
  // The drop handler below uses this same array, so its positions match the rows that were drawn.
  const pages = workspace.store.sectionPages(sectionId);
  const list = makeDiv(
    'np-pages',
    pages.map((page) => pageEntry(workspace, sectionId, page)),
  );
  bindSortableDrop(list, '.np-page', {
    kind: 'note',
    // Notes from elsewhere are refused here, since `movePage` is for pages of this notebook. They
    // can be dropped on a section button, which files them.
    accepts: ({ id }) => isOfNotebook(workspace, id),
    drop: ({ id }, gap) => {
      const from = pages.findIndex((page) => page.id === id);
      // Gaps are counted with the dragged page still in the list. With A, B, C, D, dragging A to
      // gap 3 gives position 2, because taking A out shifts the others up: B, C, A, D. Dragging D
      // to gap 1 needs no correction, and neither does a page from another section, where `from`
      // is -1.
      movePage(workspace, id, sectionId, from >= 0 && from < gap ? gap - 1 : gap);
    },
  });
  return list;
}

const newPage = (workspace: Workspace, { id }: NotebookSection) =>
  makeButton('np-add', () => addNotebookPage(workspace, id), '+ Page');

/** A small button that adds a page to a section. */
function plusButton(
  workspace: Workspace,
  { id, name }: NotebookSection,
  title = `Add a page to ${name}`,
): HTMLButtonElement {
  const add = makeButton('icon-btn np-section-add', () => addNotebookPage(workspace, id), '+');
  // The visible title can be shortened by the caller, but the label for screen readers names the
  // section in either case.
  add.title = title;
  add.ariaLabel = `Add a page to ${name}`;
  return add;
}

/** The field for renaming a section. Undefined if it isn't being renamed. */
function sectionNameField(workspace: Workspace, { id, name }: NotebookSection): HTMLElement | undefined {
  const { store, notebook } = workspace;
  // The key includes that of the workspace, so if the notebook is shown in two places, the field
  // appears just where the renaming began.
  if (renamedSection.value !== renamingKey(workspace, id)) return undefined;
  return renameField(
    name,
    'Section name',
    (typed) => store.batch('Renamed a section', () => store.renameSection(notebook.id, id, typed)),
    (isLeft) => {
      renamedSection.value = undefined;
      // After `addSection`, the first page of the new section is waiting to get the focus in its
      // title. If the person has left the name field, that claim is dropped, so the focus isn't
      // pulled away from where they went.
      if (isLeft) begunPage.id = undefined;
    },
  );
}

/** Opens a section. If it is already open, it can be renamed. */
function pressSection(workspace: Workspace, { id }: NotebookSection): void {
  if (id !== workspace.section?.id) {
    openSection(workspace, id);
    return;
  }
  // Nothing is replaced here: `sectionNameField` finds this key at the next build and gives the
  // field instead of the button.
  renamedSection.value = renamingKey(workspace, id);
}

/** A button for a section. Notes can be dropped on it. */
function sectionButton(
  workspace: Workspace,
  section: NotebookSection,
  className: string,
  ...more: Child[]
): HTMLElement {
  const isOpen = section.id === workspace.section?.id;
  // Sections at the side have a dot even without a color; chips and tabs have one just for a
  // color. The comparison with `undefined` matters because hue 0 is a color too.
  const hasDot = section.hue !== undefined || className === 'np-section-open';
  // The field for renaming has the same record, so that the focus returns from there to the button.
  const record = `section:${section.id}`;
  const field = sectionNameField(workspace, section);
  // The field takes the button's place completely, so a section accepts no drops on it while it is
  // being renamed.
  if (field) {
    field.dataset.record = record;
    return field;
  }
  const button = makeButton(
    isOpen ? `${className} on` : className,
    () => pressSection(workspace, section),
    hasDot && buildElement('span', { class: 'np-dot', 'aria-hidden': 'true' }),
    makeSpan('one-line', section.name),
    more,
  );
  const word = isPhoneWidth() ? 'Tap' : 'Click';
  button.title = isOpen ? `${word} to rename this section` : `Open ${section.name}`;
  if (isOpen) button.ariaCurrent = 'true';
  button.dataset.record = record;
  if (section.hue !== undefined) button.style.setProperty('--np-tab', hueColor(section.hue));
  takeNotes(workspace, button, section);
  return button;
}

function deleteSection(workspace: Workspace): HTMLElement | undefined {
  const { store, notebook, section } = workspace;
  // The last section gets no delete button, so a notebook can't lose all its sections here.
  if (!section || notebook.sections.length < 2) return undefined;
  return confirmButton({
    label: 'Delete this section',
    confirm: `Delete ${section.name} and its pages`,
    className: 'np-add',
    key: `delete-section:${section.id}`,
    onConfirm: () => {
      saveOpenPage(workspace);
      store.deleteSection(notebook.id, section.id);
      // The remembered place names the section that was just deleted, so it has to be dropped as
      // well.
      forgetNotebookPage(notebook.id);
      undoToast(store, 'Deleted');
    },
  });
}

function sideSection(workspace: Workspace, section: NotebookSection): HTMLElement {
  const { store, showPages = true } = workspace;
  const { id } = section;
  const isOpen = id === workspace.section?.id;
  // The open section is unfolded whatever `unfoldedSections` holds, which is why its fold button
  // is disabled. The others keep their state by section id alone, without the workspace key.
  const isUnfolded = isOpen || unfoldedSections.has(id);
  const flip = () => unfoldedSections.set(id, !isUnfolded);
  const fold = makeButton('np-fold', flip, isUnfolded ? '▾' : '▸');
  fold.title = fold.ariaLabel = isUnfolded ? 'Fold this section' : 'Unfold this section';
  fold.ariaExpanded = String(isUnfolded);
  fold.disabled = isOpen;
  const count = makeSpan('np-count', store.sectionPages(id).length);
  return makeDiv(
    isOpen ? 'np-section is-open' : 'np-section',
    makeDiv(
      'np-section-head',
      showPages && fold,
      sectionButton(workspace, section, 'np-section-open', count),
      showPages && plusButton(workspace, section),
    ),
    showPages && isUnfolded && pageList(workspace, id),
  );
}

/** The sections and pages in a list at the side. */
function sideList(workspace: Workspace): Child {
  const { notebook, section, showSections = true, showPages = true } = workspace;
  // Without sections to choose from, just the pages of the open one are listed, and there is no
  // button for deleting it.
  if (!showSections)
    return section && showPages && [pageList(workspace, section.id), newPage(workspace, section)];
  // With enough width, every section is a block that can hold its own pages. A phone gets a row of
  // chips instead, and just the pages of the open section below it.
  if (!isPhoneWidth()) {
    return [
      notebook.sections.map((each) => sideSection(workspace, each)),
      makeButton('np-add', () => addSection(workspace), '+ New section'),
      deleteSection(workspace),
    ];
  }
  return [
    makeDiv(
      'np-chips',
      notebook.sections.map((each) => sectionButton(workspace, each, 'np-chip')),
      makeButton('np-chip is-new', () => addSection(workspace), '+ Section'),
    ),
    section &&
      showPages && [
        makeDiv(
          'np-section-head',
          buildElement('h2', { class: 'np-pages-head' }, 'Pages'),
          plusButton(workspace, section, 'Add a page'),
        ),
        pageList(workspace, section.id),
      ],
    deleteSection(workspace),
  ];
}

/** A menu of the pages in the open section, for small spaces. */
function pageSelect(workspace: Workspace, section: NotebookSection): HTMLElement {
  const select = buildElement(
    'select',
    { class: 'cmp-input', 'aria-label': 'Page' },
    workspace.store
      .sectionPages(section.id)
      .map((page) => buildElement('option', { value: page.id }, pageDisplayTitle(page))),
  );
  // Set after the options are in place, because a select can only take a value that one of them
  // has. Setting it doesn't fire `change`, so nothing is opened by this.
  select.value = workspace.page?.id ?? '';
  select.addEventListener('change', () => openSection(workspace, section.id, select.value));
  return select;
}

/** The sections as tabs at the top, with the pages of the open one below. */
function topList(workspace: Workspace): Child {
  const { notebook, section, compact, showSections = true, showPages = true } = workspace;
  const add = makeButton('np-tab is-new', () => addSection(workspace), '+');
  add.title = add.ariaLabel = 'New section';
  const tabs = makeDiv(
    'np-tabs',
    notebook.sections.map((each) => sectionButton(workspace, each, 'np-tab')),
    add,
  );
  // In a compact workspace, a menu replaces the page list, so pages can't be reordered there, and
  // the button for deleting the section is left out.
  return [
    showSections && tabs,
    section &&
      showPages &&
      makeDiv(
        compact ? 'np-pick-page' : 'np-across',
        compact ? pageSelect(workspace, section) : pageList(workspace, section.id),
        newPage(workspace, section),
        !compact && deleteSection(workspace),
      ),
  ];
}

/** The sections and pages of a notebook, for opening and changing them. */
export function sectionList(workspace: Workspace, isSide: boolean): HTMLElement {
  const list = isSide
    ? makeDiv('np-list is-side', sideList(workspace))
    : makeDiv('np-list', topList(workspace));
  // Has to come after the list is filled, because the scrolling parts are looked up inside it. The
  // position itself is restored in a microtask, if the list is in the document by then.
  keepListScroll(workspace, list);
  return list;
}
