import { RememberedSet, remembered } from '#foundation/reads.ts';
import { noteOpener } from '#foundation/ui/focus.ts';
import type { ControlIdentity } from '#foundation/ui/standing-for.ts';

/** The sheets of the phone's top bar: the pages, this page, and the person with the application. */
export type PhoneSheet = 'nav' | 'page' | 'me';

/**
 * What the frame around the page remembers from one drawing to the next, for as long as the application runs.
 * Everything here is open, typed or chosen at the moment; what should outlast a reload is in the plan or on the
 * device.
 */
export interface ShellCells {
  // Rail
  /** The list that a held mode button has opened. */
  jumpListPopup: { element: HTMLElement; close(): void } | undefined;

  // Phone
  phoneSheetMode: PhoneSheet | undefined;

  // Sidebar
  /** Pages whose children are shown under their row. */
  openNav: RememberedSet<string>;
  namingNotebook: boolean;
  renamingBoardId: string | undefined;
  renamingFolderId: string | undefined;
  /** The board folder whose colours are open. */
  folderTintFor: string | undefined;
  archivedListsOpen: boolean;
  newViewFieldOpen: boolean;
  newViewText: string;
  renamingViewId: string | undefined;
  renamingViewFolderId: string | undefined;
  /** The view folder whose colours are open. */
  viewFolderTintFor: string | undefined;
  editingLinkId: string | undefined;
  addLinkPanelOpen: boolean;
  /** The panel for a new link, which stays the same through redraws, with everything typed in it. */
  addLinkPanel: HTMLElement | undefined;
  /** What the panel was opened from, which is to have the focus back. */
  addLinkOpener: ControlIdentity | undefined;

  // Pages
  /** Own views and boards that were just made and still owe their first words. */
  newPageMarks: Set<string>;

  // Palette
  /** What was typed when the palette last closed without a choice. */
  paletteDraftText: string;
  /** Takes back the history entry of the open palette. */
  paletteBackRelease: (() => void) | undefined;
}

/** The one set of these cells. */
export const cells: ShellCells = remembered<ShellCells>({
  jumpListPopup: undefined,
  phoneSheetMode: undefined,
  openNav: new RememberedSet(['pillars']),
  namingNotebook: false,
  renamingBoardId: undefined,
  renamingFolderId: undefined,
  folderTintFor: undefined,
  archivedListsOpen: false,
  newViewFieldOpen: false,
  newViewText: '',
  renamingViewId: undefined,
  renamingViewFolderId: undefined,
  viewFolderTintFor: undefined,
  editingLinkId: undefined,
  addLinkPanelOpen: false,
  addLinkPanel: undefined,
  addLinkOpener: undefined,
  newPageMarks: new Set(),
  paletteDraftText: '',
  paletteBackRelease: undefined,
});

/** A page with what it is asked to show. */
export interface Route {
  readonly page: string;
  readonly query: string;
}

type LeaveTest = (from: Route, to: Route) => boolean;

const onLeaving: { reset: () => void; applies: LeaveTest | undefined }[] = [];

/**
 * Registers what is reset when the person goes elsewhere: open windows, fields and choices of a page. It runs at
 * every move to another page or query, or at the moves that `applies` picks.
 */
export function onLeavePage(reset: () => void, applies?: LeaveTest): void {
  onLeaving.push({ reset, applies });
}

const lettingGo: (() => boolean)[] = [];

/** Registers what Escape lets go of while nothing lies over the page; it tells whether there was anything. */
export function onEscape(letGo: () => boolean): void {
  lettingGo.push(letGo);
}

/** Lets go of what the person holds on the page, and tells whether that was anything. */
export function letGoOnEscape(): boolean {
  return lettingGo.some((letGo) => letGo());
}

/** Resets what does not outlast a move. */
export function leavePage(from: Route, to: Route): void {
  const isSame = from.page === to.page && from.query === to.query;
  for (const { reset, applies } of onLeaving) if (applies?.(from, to) ?? !isSame) reset();
}

/** Closes whatever stands open over the page, as any move does, while the page stays where it is. */
export function closeAllOverPage(): void {
  for (const { reset, applies } of onLeaving) if (!applies) reset();
}

/** Closes the sidebar's fields and colours of lists and their folders. */
export function resetSidebarListState(): void {
  cells.renamingBoardId = undefined;
  cells.renamingFolderId = undefined;
  cells.folderTintFor = undefined;
}

/** Closes the sidebar's fields and colours of views and their folders. */
export function resetSidebarViewState(): void {
  cells.newViewFieldOpen = false;
  cells.newViewText = '';
  cells.renamingViewId = undefined;
  cells.renamingViewFolderId = undefined;
  cells.viewFolderTintFor = undefined;
}

/** Shows the empty field for a new view from the next drawing on. */
export function openNewViewField(): void {
  cells.newViewFieldOpen = true;
  cells.newViewText = '';
}

/** Tells whether a page still owes its first words, and takes them as said. */
export function takeNewPageMark(id: string | undefined): boolean {
  return id !== undefined && cells.newPageMarks.delete(id);
}

/** Shows the sidebar's panel for a new link from the next drawing on. */
export function openAddLinkPanel(): void {
  cells.addLinkPanelOpen = true;
  cells.addLinkOpener = noteOpener();
}

export function closeAddLinkPanel(): void {
  cells.addLinkPanelOpen = false;
  cells.addLinkPanel = undefined;
  cells.addLinkOpener = undefined;
}

/** Closes the phone's open sheet from the next drawing on, and tells whether there was one. */
export function closePhoneSheet(): boolean {
  const wasOpen = cells.phoneSheetMode !== undefined;
  cells.phoneSheetMode = undefined;
  return wasOpen;
}

onLeavePage(resetSidebarListState);
onLeavePage(resetSidebarViewState);
onLeavePage(closeAddLinkPanel);
