import type { AccountSync, GoogleSync } from '#cloud/engines.ts';
import { reactive } from '#foundation/signals.ts';
import type { SharedKind } from '#plan/sharing/share-state.ts';
import type { PlanStore } from '#store/plan-store.ts';
import type { HeaderBarOptions } from './page-builders.ts';

/** An item that another person shares with this one. */
export interface IncomingShare {
  readonly id: string;
  readonly name?: string | null;
  /** "view", "notebook", or a kind of list. */
  readonly board_kind: string;
  readonly owner_email?: string | null;
}

/** The items that others share with the person. */
export interface Sharing {
  incoming(): readonly IncomingShare[];
  /** The tasks on shared lists that are assigned to the person. */
  assignedToMe(): readonly unknown[];
}

/** The sync state in a few words. */
export interface SyncBadge {
  /** The name of the dot's colour. */
  readonly state: string;
  readonly label: string;
  readonly detail: string;
}

/** The entry for the settings of the current page. */
export interface PageSettingsEntry {
  /** A label such as "This list" or "This page". */
  readonly head: string;
  readonly name: string;
  open(): void;
  /** Starts arranging the page, and returns whether that was possible. Absent if the page can't be arranged. */
  readonly arrange?: (() => boolean) | undefined;
}

/**
 * Functions of rooms for the frame around the page, which can't import the rooms. `rooms.ts` registers them. The
 * optional ones follow when their code has loaded, and the frame does without them until then.
 */
export interface FramePieces {
  /** The menu that chooses the visible space. Null if there is only one. */
  renderSpaceSwitcher(store: PlanStore, hooks: { manage: () => void }): HTMLElement | null;
  /** The items that others share with the person. Undefined while sharing isn't available, and absent in the demo. */
  sharing?(store: PlanStore): Sharing | undefined;
  /** The icon on an item that the person shares with others. */
  sharedMark?(kind: SharedKind, id: string): HTMLElement | null;
  /**
   * The open tasks that others have assigned to the person. `whose` tells for each share whether all its tasks count,
   * and `isShown` whether it counts at all.
   */
  renderAssignedToMe?(options: {
    go: (page: string, query?: string) => void;
    limit: number;
    /** Leaves out tasks for later days. */
    day: string | undefined;
    whose: (shareId: string) => 'mine' | 'all';
    isShown: (shareId: string) => boolean;
  }): HTMLElement | null;
  /**
   * A function that begins a new task on a list or view that others share, or a new page in a notebook. Undefined if
   * the person can't add that there.
   */
  adderOnShared?(store: PlanStore, shareId: string): (() => void) | undefined;
  syncStatusBadge?(sync: AccountSync, google: GoogleSync | undefined): SyncBadge;
  /** The line about syncing at the bottom of the sidebar. */
  renderSyncFoot?(sync: AccountSync, google: GoogleSync | undefined): HTMLElement;
  /** Makes an element delete the items that are dropped on it. */
  attachTrashDrop(element: HTMLElement, store: PlanStore, after: (message: string) => void): void;
  /** Asks what to do with the tasks of a list, and deletes the list. `report` gets a reason if that isn't allowed. */
  confirmDeleteList(store: PlanStore, listId: string, report: (refusal?: string | null) => void): void;
  /** The sidebar in calendar mode. */
  renderCalendarSidebar(options: {
    store: PlanStore;
    go: (page: string, query?: string) => void;
    sync: () => void;
    month: boolean;
  }): HTMLElement;
  syncCalendars(store: PlanStore): Promise<unknown>;
  /** The help articles. The first entry is the list of all articles. */
  helpNavItems?: readonly { readonly id: string; readonly label: string }[];
  /** The title of a help article, also of one that isn't among these entries. */
  helpTitle?(id: string): string | undefined;
  /** The panel of the Assistant on a phone. */
  coachPanel: {
    isOpen(): boolean;
    open(): void;
    hasSuggestions(store: PlanStore): boolean;
  };
  /** Whether there is an answer of the Assistant that the person hasn't seen yet. */
  assistantHasUnread(): boolean;
  pageSettingsEntry(options: HeaderBarOptions): PageSettingsEntry | null;
  arranging: { isOpen(): boolean; close(keep: boolean): void };
  /** Opens the Group & Sort editor for the main block of a list, optionally with the field for a new column. */
  openListGroupSort(store: PlanStore, listId: string, add?: 'custom'): void;
}

/** The registered functions. */
export const framePieces = reactive({} as FramePieces);

/** Registers functions for the frame. */
export function registerFramePieces(added: Partial<FramePieces>): void {
  Object.assign(framePieces, added);
}
