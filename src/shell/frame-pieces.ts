import type { AccountSync, GoogleSync } from '#cloud/engines.ts';
import type { DayKey } from '#foundation/basic-types.ts';
import { remembered } from '#foundation/reads.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { SearchResult } from '#plan/search/search.ts';
import type { SharedKind } from '#plan/sync/share-state.ts';
import type { PlanStore } from '#store/plan-store.ts';
import type { HeaderBarOptions } from './page-builders.ts';

/** Something that another person shares with this one. */
export interface IncomingShare {
  readonly id: string;
  readonly name?: string | null;
  /** "view", "notebook", or a kind of list. */
  readonly board_kind: string;
  readonly owner_email?: string | null;
}

/** What others share with the person. */
export interface Sharing {
  incoming(): readonly IncomingShare[];
  /** Tasks of shared lists that are the person's to do. */
  assignedToMe(): readonly unknown[];
}

/** How syncing stands, in a few words. */
export interface SyncBadge {
  /** Names the colour of its dot. */
  readonly state: string;
  readonly label: string;
  readonly detail: string;
}

/** The settings of the page that is shown. */
export interface PageSettingsEntry {
  /** "This list", "This page" and so on. */
  readonly head: string;
  readonly name: string;
  open(): void;
  /** Begins to arrange the page, and tells whether it could; none where there is nothing to arrange. */
  readonly arrange?: (() => boolean) | undefined;
}

/** What rooms give to the frame around the page. */
export interface FramePieces {
  /** Chooses the part of the plan that is shown; nothing while there is only one. */
  renderSpaceSwitcher(store: PlanStore, hooks: { manage: () => void }): HTMLElement | null;
  /** What others share with the person, while sharing works. */
  sharing(store: PlanStore): Sharing | undefined;
  /** Tells that something of the person's own is shared with others. */
  sharedMark(kind: SharedKind, id: string): HTMLElement | null;
  /** The open tasks that others gave the person; by share it is told whose tasks count. */
  renderAssignedToMe(options: {
    go: (page: string, query?: string) => void;
    limit: number;
    /** Leaves out what is due after this day. */
    day: string | undefined;
    whose: (shareId: string) => 'mine' | 'all';
  }): HTMLElement | null;
  syncStatusBadge(sync: AccountSync, google: GoogleSync | undefined): SyncBadge;
  /** The line on syncing at the foot of the sidebar. */
  renderSyncFoot(sync: AccountSync, google: GoogleSync | undefined): HTMLElement;
  /** Lets what is dropped on an element go to the trash. */
  attachTrashDrop(element: HTMLElement, store: PlanStore, after: (message: string) => void): void;
  /** Asks what becomes of a list's tasks and deletes it; tells a text when that may not be. */
  confirmDeleteList(store: PlanStore, listId: string, report: (refusal?: string | null) => void): void;
  /** The months, calendars and sync of calendar mode. */
  renderCalendarSidebar(options: {
    store: PlanStore;
    go: (page: string, query?: string) => void;
    sync: () => void;
    month: boolean;
  }): HTMLElement;
  syncCalendars(store: PlanStore): Promise<unknown>;
  /** The day that was chosen on the calendar, until its page is left; none for today. */
  chosenCalendarDay(): DayKey | undefined;
  /** Whether there is anything to set in a section of Global Settings. */
  hasSettings(plan: PlanDocument, section: string): boolean;
  /** Has the settings there for whoever looks for one before they were loaded. */
  loadSettings(): Promise<unknown>;
  /** The settings that answer to what is typed, best first. */
  findSettings(store: PlanStore, query: string): SearchResult[];
  /** The articles of the help, the first being its index. */
  helpNavItems: readonly { readonly id: string; readonly label: string }[];
  /** The Assistant's panel on a phone. */
  coachPanel: {
    isOpen(): boolean;
    open(): void;
    hasSuggestions(store: PlanStore): boolean;
  };
  /** Whether the Assistant has answered and nobody has read it. */
  assistantHasUnread(): boolean;
  pageSettingsEntry(options: HeaderBarOptions): PageSettingsEntry | null;
  arranging: { isOpen(): boolean; close(keep: boolean): void };
  /** Opens Group & Sort for the main block of a list, or its adder of a column. */
  openListGroupSort(store: PlanStore, listId: string, add?: 'custom'): void;
}

/** The pieces there are. */
export const framePieces = remembered<Partial<FramePieces>>({});

/** Registers pieces of the frame. */
export function registerFramePieces(added: Partial<FramePieces>): void {
  Object.assign(framePieces, added);
}
