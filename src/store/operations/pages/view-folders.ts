import { recordById } from '#foundation/records.ts';
import type { ViewFolder } from '#plan/document/board-types.ts';
import { assignChanges, type Changes } from '#plan/document/record-fields.ts';
import { dashboardsFor, ownViewKey } from '#plan/pages/layout-keys.ts';
import { dropIndex, moveInList } from '#plan/pages/reorder.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** Moves a record before the one at a position and renumbers all of them. */
function renumberMoved(
  store: PlanStore,
  records: readonly { id: string; order: number }[],
  id: string,
  position: number,
): void {
  const from = records.findIndex((record) => record.id === id);
  const moved = records[from];
  if (!moved) return;
  for (const [order, record] of moveInList(records, moved, dropIndex(from, position)).entries()) {
    store.edit(record).order = order;
  }
}

/** The sidebar's folders of own views, and the order of folders and views. */
export const viewFolderOperations = {
  addViewFolder(this: PlanStore, name = ''): ViewFolder {
    this.data.viewFolders ??= [];
    const folders = this.data.viewFolders;
    const folder: ViewFolder = {
      id: this.id('vf'),
      name: name.trim() || 'New folder',
      hue: (folders.length * 67 + 214) % 360,
      order: Math.max(-1, ...folders.map((each) => each.order)) + 1,
      open: true,
    };
    folders.push(folder);
    return folder;
  },

  updateViewFolder(this: PlanStore, id: string, changes: Changes<Omit<ViewFolder, 'id'>>): void {
    const folder = this.edit('viewFolders', id);
    if (!folder) return;
    assignChanges<Omit<ViewFolder, 'id'>>(folder, changes);
  },

  /** Deletes a folder; its views stay, without a folder. */
  deleteViewFolder(this: PlanStore, id: string): void {
    const folder = recordById(this.data.viewFolders, id);
    if (!folder) return;
    this.checkpoint('Deleted the folder');
    for (const view of this.data.dashboards) if (view.folderId === id) this.edit(view).folderId = null;
    this.data.viewFolders = this.data.viewFolders?.filter((other) => other !== folder) ?? [];
  },

  /** Puts a view into a folder and opens the folder, or takes the view out of any. */
  fileView(this: PlanStore, viewId: string, folderId: string | null): void {
    const view = this.edit('dashboards', viewId);
    const folder = this.edit('viewFolders', folderId);
    if (!view || (folderId && !folder)) return;
    view.folderId = folderId;
    if (folder) folder.open = true;
  },

  /** Moves a folder before the one at a position. */
  moveViewFolder(this: PlanStore, id: string, position: number): void {
    renumberMoved(this, this.viewFolders, id, position);
  },

  /** Moves one of the person's own views before the one at a position. */
  moveDashboard(this: PlanStore, id: string, position: number): void {
    renumberMoved(this, dashboardsFor(this.data, ownViewKey), id, position);
  },
};
