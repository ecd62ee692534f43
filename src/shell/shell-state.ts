import { reactive, SignalSet } from '#foundation/signals.ts';
import { closeWithPage } from '#foundation/ui/windows.ts';

/**
 * What the frame around the page remembers until the application is reloaded. This is everything that is currently
 * open, being typed or selected. What must survive a reload is stored in the plan or on the device.
 */
export interface ShellCells {
  /** The pages in the sidebar whose records are shown below them. */
  openNav: SignalSet<string>;
  namingNotebook: boolean;
  renamingBoardId: string | undefined;
  renamingFolderId: string | undefined;
  /** The id of the list folder whose colours are shown. */
  folderTintFor: string | undefined;
  archivedListsOpen: boolean;
  newViewFieldOpen: boolean;
  renamingViewId: string | undefined;
  renamingViewFolderId: string | undefined;
  /** The id of the view folder whose colours are shown. */
  viewFolderTintFor: string | undefined;
  editingLinkId: string | undefined;
  /** The ids of new views, lists and folders whose name still has to be typed. */
  newPageMarks: Set<string>;
}

/** The only instance. */
export const cells: ShellCells = reactive<ShellCells>({
  openNav: new SignalSet(['pillars']),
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

/** The id of a page, and its query. */
export interface Route {
  readonly page: string;
  readonly query: string;
}

type LeaveTest = (from: Route, to: Route) => boolean;

const onLeaving: { reset: () => void; applies: LeaveTest | undefined }[] = [];

/**
 * Registers a function that resets something when the person moves on. It runs on each move to another page or query,
 * or only on those that `applies` selects. Windows are closed before, without being registered.
 */
export function onLeavePage(reset: () => void, applies?: LeaveTest): void {
  onLeaving.push({ reset, applies });
}

const lettingGo: (() => boolean)[] = [];

/** Registers a function that Escape calls while no window is open. It returns whether there was anything to clear. */
export function onEscape(letGo: () => boolean): void {
  lettingGo.push(letGo);
}

/** Clears the selection or the like on the page. Returns whether there was anything to clear. */
export function letGoOnEscape(): boolean {
  return lettingGo.some((letGo) => letGo());
}

/** Closes what lies over the page, and runs the registered functions for a move. */
export function leavePage(from: Route, to: Route): void {
  const isSame = from.page === to.page && from.query === to.query;
  if (!isSame) closeWithPage();
  for (const { reset, applies } of onLeaving) if (applies?.(from, to) ?? !isSame) reset();
}

/** Closes everything that is open above the page, as a move would, but stays on the page. */
export function closeAllOverPage(): void {
  closeWithPage();
  for (const { reset, applies } of onLeaving) if (!applies) reset();
}

/** Closes the fields and colours of lists and their folders in the sidebar. */
export function resetSidebarListState(): void {
  cells.renamingBoardId = undefined;
  cells.renamingFolderId = undefined;
  cells.folderTintFor = undefined;
}

/** Closes the fields and colours of views and their folders in the sidebar. */
export function resetSidebarViewState(): void {
  cells.newViewFieldOpen = false;
  cells.renamingViewId = undefined;
  cells.renamingViewFolderId = undefined;
  cells.viewFolderTintFor = undefined;
}

/** Returns whether the name of a new page still has to be typed. It returns true only once. */
export function takeNewPageMark(id: string | undefined): boolean {
  return id !== undefined && cells.newPageMarks.delete(id);
}

onLeavePage(resetSidebarListState);
onLeavePage(resetSidebarViewState);
