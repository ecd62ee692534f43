import { RememberedSet, remembered } from '#foundation/reads.ts';

/**
 * What the frame around the page remembers from one drawing to the next, for as long as the application runs.
 * Everything here is open, typed or chosen at the moment; what should outlast a reload is in the plan or on the
 * device.
 */
export interface ShellCells {
  /** Pages whose children are shown under their row. */
  openNav: RememberedSet<string>;
  namingNotebook: boolean;
  renamingBoardId: string | undefined;
  renamingFolderId: string | undefined;
  /** The board folder whose colours are open. */
  folderTintFor: string | undefined;
  archivedListsOpen: boolean;
  newViewFieldOpen: boolean;
  renamingViewId: string | undefined;
  renamingViewFolderId: string | undefined;
  /** The view folder whose colours are open. */
  viewFolderTintFor: string | undefined;
  editingLinkId: string | undefined;
  /** Own views and boards that were just made and still owe their first words. */
  newPageMarks: Set<string>;
}

/** The one set of these cells. */
export const cells: ShellCells = remembered<ShellCells>({
  openNav: new RememberedSet(['pillars']),
  namingNotebook: false,
  renamingBoardId: undefined,
  renamingFolderId: undefined,
  folderTintFor: undefined,
  archivedListsOpen: false,
  newViewFieldOpen: false,
  renamingViewId: undefined,
  renamingViewFolderId: undefined,
  viewFolderTintFor: undefined,
  editingLinkId: undefined,
  newPageMarks: new Set(),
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
  cells.renamingViewId = undefined;
  cells.renamingViewFolderId = undefined;
  cells.viewFolderTintFor = undefined;
}

/** Tells whether a page still owes its first words, and takes them as said. */
export function takeNewPageMark(id: string | undefined): boolean {
  return id !== undefined && cells.newPageMarks.delete(id);
}

onLeavePage(resetSidebarListState);
onLeavePage(resetSidebarViewState);
