import { recordById } from '#foundation/records.ts';
import { normalizeWebAddress, shortWebLabel } from '#foundation/web-addresses.ts';
import type { Shortcut, ShortcutFolder } from '#plan/document/layout-types.ts';
import { stepRecord } from '#plan/document/neighbours.ts';
import { isLinkIcon } from '#plan/navigation/link-icons.ts';
import { linkedRecordName } from '#plan/navigation/link-targets.ts';
import { pageLabel } from '#plan/pages/page-labels.ts';
import type { PlanStore } from '#store/plan-store.ts';

const inFolder = (store: PlanStore, folderId: string | null | undefined): Shortcut[] =>
  store.data.shortcuts.filter((shortcut) => (shortcut.folderId ?? null) === (folderId ?? null));

/** Where the person's own links lead. */
export const shortcutReads = {
  /** The name of a link, and whether what it points to is gone. */
  shortcutTarget(
    this: PlanStore,
    { targetType, targetId, label }: Pick<Shortcut, 'targetType' | 'targetId' | 'label'>,
  ): { name: string; missing: boolean } {
    if (targetType === 'view') {
      return { name: label || this.viewName(targetId, pageLabel(targetId)), missing: false };
    }
    if (targetType === 'link') return { name: label || shortWebLabel(targetId), missing: false };
    const name = linkedRecordName(this.data, targetType, targetId);
    return { name: label || (name ?? 'Missing'), missing: name === undefined };
  },
};

/** The person's own links in the sidebar, and their folders. */
export const shortcutOperations = {
  /** Adds a link as the last one of its folder, unless the folder already has one to the same target. */
  addShortcut(
    this: PlanStore,
    targetType: string,
    targetId: string,
    options: Partial<Pick<Shortcut, 'folderId' | 'label' | 'icon'>> = {},
  ): Shortcut | null {
    const neighbours = inFolder(this, options.folderId);
    const isThere = (other: Shortcut) => other.targetType === targetType && other.targetId === targetId;
    if (neighbours.some(isThere)) return null;
    const shortcut: Shortcut = {
      id: this.id('sc'),
      targetType,
      targetId,
      label: null,
      icon: null,
      folderId: null,
      order: neighbours.length,
      ...options,
    };
    this.data.shortcuts.push(shortcut);
    return shortcut;
  },

  /** Gives a link a name of its own; without one it is named after its target. */
  renameShortcut(this: PlanStore, id: string, label: string | null): void {
    const shortcut = this.edit('shortcuts', id);
    if (!shortcut) return;
    shortcut.label = label?.trim() || null;
  },

  /** Changes the address of a link to the web; false when the typed text is no address. */
  setShortcutUrl(this: PlanStore, id: string, typed: string): boolean {
    const shortcut = this.edit('shortcuts', id);
    const address = shortcut?.targetType === 'link' ? normalizeWebAddress(typed) : null;
    if (!shortcut || !address) return false;
    shortcut.targetId = address;
    return true;
  },

  setShortcutIcon(this: PlanStore, id: string, icon: string | null): void {
    const shortcut = this.edit('shortcuts', id);
    if (!shortcut || (icon !== null && !isLinkIcon(icon))) return;
    shortcut.icon = icon;
  },

  /** Puts a link into a folder, or takes it out of any. */
  moveShortcut(this: PlanStore, id: string, folderId: string | null): void {
    const shortcut = this.edit('shortcuts', id);
    if (!shortcut || (folderId && !recordById(this.data.shortcutFolders, folderId))) return;
    shortcut.folderId = folderId || null;
  },

  /** Moves a link some places within its folder. */
  reorderShortcut(this: PlanStore, id: string, step: number): void {
    const { folderId } = recordById(this.data.shortcuts, id) ?? {};
    const neighbours = inFolder(this, folderId).map((shortcut) => this.edit(shortcut));
    stepRecord(neighbours, id, step);
  },

  removeShortcut(this: PlanStore, id: string): void {
    this.data.shortcuts = this.data.shortcuts.filter((shortcut) => shortcut.id !== id);
  },

  addShortcutFolder(this: PlanStore, name: string): ShortcutFolder {
    const folder: ShortcutFolder = {
      id: this.id('f'),
      name: name.trim() || 'New folder',
      collapsed: false,
      order: this.data.shortcutFolders.length,
    };
    this.data.shortcutFolders.push(folder);
    return folder;
  },

  renameShortcutFolder(this: PlanStore, id: string, name: string): void {
    const folder = this.edit('shortcutFolders', id);
    if (!folder || !name.trim()) return;
    folder.name = name.trim();
  },

  toggleShortcutFolder(this: PlanStore, id: string): void {
    const folder = this.edit('shortcutFolders', id);
    if (!folder) return;
    folder.collapsed = !folder.collapsed;
  },

  /** Deletes a folder; its links stay, without a folder. */
  deleteShortcutFolder(this: PlanStore, id: string): void {
    for (const shortcut of this.data.shortcuts)
      if (shortcut.folderId === id) this.edit(shortcut).folderId = null;
    this.data.shortcutFolders = this.data.shortcutFolders.filter((folder) => folder.id !== id);
  },

  /** Removes the links whose record is gone. */
  pruneShortcuts(this: PlanStore): void {
    this.data.shortcuts = this.data.shortcuts.filter((shortcut) => !this.shortcutTarget(shortcut).missing);
  },
};
