import { clearDropGaps, currentDragItem, type DragItem, sortableZones } from '#foundation/ui/drag.ts';
import { makeDiv } from '#foundation/ui/element.ts';
import type { BoardFolder } from '#plan/document/board-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { isInFolder } from '#plan/lists/folders.ts';
import type { ShellCore } from '#shell/shell-core.ts';

/** The list or folder of lists that is being dragged, if one is. */
function draggedBoardOrFolder(): (DragItem & { kind: 'board' | 'folder' }) | undefined {
  const item = currentDragItem();
  return item?.kind === 'board' || item?.kind === 'folder' ? { kind: item.kind, id: item.id } : undefined;
}

/** What is being dragged, if it may go into a folder: no folder goes into itself. */
function draggedInto(plan: PlanDocument, folderId: string | undefined) {
  const item = draggedBoardOrFolder();
  return item?.kind === 'folder' && folderId && isInFolder(plan, folderId, item.id) ? undefined : item;
}

function hasLeft(element: Element, { relatedTarget }: DragEvent): boolean {
  return !(relatedTarget instanceof Node && element.contains(relatedTarget));
}

function take(event: DragEvent): void {
  event.preventDefault();
  event.stopPropagation();
  if (event.dataTransfer) event.dataTransfer.dropEffect = 'move';
}

const itemSelector = ':scope > .side-item';

/** Lets lists and folders be dropped between the entries of a folder, or of the top level. */
export function bindSidebarLevelDrop(
  { store, rerender }: ShellCore,
  level: HTMLElement,
  folderId: string | undefined,
  itemIds: readonly string[],
): void {
  const place = ({ kind, id }: { kind: 'board' | 'folder'; id: string }, index: number) => {
    store.placeInSidebar(kind, id, folderId ?? null, itemIds, index);
    rerender();
  };
  const marker = makeDiv('drop-gap');
  let gap: number | undefined;

  level.addEventListener('dragover', (event) => {
    if (!draggedInto(store.data, folderId)) return;
    take(event);
    const items = [...level.querySelectorAll(itemSelector)];
    const below = items.findIndex((item) => {
      const { top, height } = (item.querySelector(':scope > .bfolder-head') ?? item).getBoundingClientRect();
      return top + height / 2 > event.clientY;
    });
    const index = below < 0 ? items.length : below;
    // A folder's row that was passed has taken the marker away.
    if (index === gap && marker.isConnected) return;
    gap = index;
    clearDropGaps();
    level.insertBefore(marker, items[index] ?? null);
  });
  level.addEventListener('dragleave', (event) => {
    if (!hasLeft(level, event)) return;
    gap = undefined;
    clearDropGaps();
  });
  level.addEventListener('drop', (event) => {
    const index = gap ?? itemIds.length;
    gap = undefined;
    clearDropGaps();
    const item = draggedInto(store.data, folderId);
    if (!item) return;
    take(event);
    place(item, index);
  });

  // The same by a command on a row.
  sortableZones.set(level, {
    rowSelector: itemSelector,
    accepts: () => draggedInto(store.data, folderId) !== undefined,
    onDrop: (_id, index) => {
      const item = draggedInto(store.data, folderId);
      if (item) place(item, index);
    },
  });
}

// A strip at either edge of a folder's row is left to the gaps beside it.
const edge = 0.25;

/** Lets lists and folders be dropped on a folder's row, which puts them last in it. */
export function bindFolderHeadDrop(
  { store, rerender }: ShellCore,
  head: HTMLElement,
  { id: folderId, open = true }: BoardFolder,
  itemIds: () => readonly string[],
): void {
  const dropped = ({ clientY }: DragEvent) => {
    const { top, height } = head.getBoundingClientRect();
    const at = (clientY - top) / height;
    // Below the row of an open folder lies its first entry.
    return at < edge || (!open && at > 1 - edge) ? undefined : draggedInto(store.data, folderId);
  };
  head.addEventListener('dragover', (event) => {
    const isTaken = dropped(event) !== undefined;
    head.classList.toggle('drop-on', isTaken);
    if (!isTaken) return;
    take(event);
    clearDropGaps();
  });
  head.addEventListener('dragleave', (event) => {
    if (hasLeft(head, event)) head.classList.remove('drop-on');
  });
  head.addEventListener('drop', (event) => {
    head.classList.remove('drop-on');
    const item = dropped(event);
    if (!item) return;
    take(event);
    const ids = itemIds();
    store.placeInSidebar(item.kind, item.id, folderId, ids, ids.length);
    store.updateBoardFolder(folderId, { open: true });
    rerender();
  });
}
