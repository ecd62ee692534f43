import { recordById } from '#foundation/records.ts';
import type { Dashboard } from '#plan/document/layout-types.ts';
import type { Note } from '#plan/document/note-types.ts';
import { assignChanges, type Changes } from '#plan/document/record-fields.ts';
import { trackEvent } from '#plan/document/usage-hooks.ts';
import type { BoardSide } from '#plan/lists/board-reads.ts';
import { showsTitleDate, titleDateKey } from '#plan/navigation/title-date.ts';
import { noteBlockNoteId, noteBlockSource } from '#plan/notes/note-block.ts';
import { buildDefaultLayout } from '#plan/pages/default-layouts.ts';
import { renewLayoutIds } from '#plan/pages/layout-copies.ts';
import { allLayoutBlocks } from '#plan/pages/layout-model.ts';
import { newOwnView } from '#plan/pages/own-views.ts';
import type { PlanStore } from '#store/plan-store.ts';

const newViewName = 'My view';

/** What a new view starts as a copy of: a layout, or what a page shows now. */
export interface ViewSource {
  board?: Dashboard | undefined;
  target?: string | undefined;
}

function addView(store: PlanStore, view: Dashboard, name: string): Dashboard {
  view.name = store.freeName('view', name.trim() || newViewName);
  store.appendLayout(view);
  trackEvent('view_created', undefined, { type: 'view', id: view.id });
  return view;
}

/** Gives a copy what the settings say about the page or view that it was made from. */
function copyPageSettings({ data }: PlanStore, { board, target = '' }: ViewSource, copyId: string): void {
  const { settings } = data;
  const [from, to] = [board ? titleDateKey('views', board.id) : target, titleDateKey('views', copyId)];
  for (const key of ['placeLists', 'placeNotebooks'] as const) {
    const placement = settings[key]?.[from];
    if (placement) settings[key] = { ...settings[key], [to]: structuredClone(placement) };
  }
  if (showsTitleDate(settings, from)) settings.titleDate = { ...settings.titleDate, [to]: true };
  const { rowsStacked = [] } = settings;
  if (rowsStacked.includes(board?.id ?? target)) settings.rowsStacked = [...rowsStacked, copyId];
}

/** Adds a copy of a note, without its past. */
function copyNote(store: PlanStore, note: Note): Note {
  const ofOriginal = { createdAt: undefined, updatedAt: undefined, pinned: undefined, starred: undefined };
  const past = { comments: undefined, history: undefined, sharedSeen: undefined, sharedTexts: undefined };
  return store.addNote({ ...structuredClone(note), ...ofOriginal, ...past });
}

/**
 * Gives a copied view notes of its own where it shows single ones, so that writing there changes no other page. Notes
 * that also lie in a notebook or on something else stay the same ones, or they would be there twice.
 */
function renewNotes(store: PlanStore, view: Dashboard): void {
  const copies = new Map<string, Note>();
  for (const block of allLayoutBlocks(view)) {
    if (!['note', 'notepad'].includes(block.kind) || noteBlockSource(block) !== 'note') continue;
    const note = recordById(store.data.notes, noteBlockNoteId(block));
    if (!note || note.notebookId || note.attachedToId || note.links?.length) continue;
    const copy = copies.get(note.id) ?? copyNote(store, note);
    copies.set(note.id, copy);
    // Unsaved words are kept by the id of the block, and blocks inside tabs still have that of the original.
    block.id = store.id('bl');
    Object.assign(block.config, { source: 'note', noteId: copy.id, pageId: null });
  }
}

/**
 * Making, changing and deleting the person's own views. The operations that change a view also work on the layouts of
 * pages.
 */
export const viewOperations = {
  /** Adds a view; a name that is already taken gets a number. */
  addDashboard(this: PlanStore, name = newViewName): Dashboard {
    return addView(this, newOwnView(this.id), name);
  },

  /** Adds a view that starts as a copy of a page or view, or as a new one if there is nothing to copy. */
  duplicateAsView(this: PlanStore, from: ViewSource, name = newViewName, dates?: string): Dashboard {
    const { board, target } = from;
    const shown = board ?? (target ? this.activeLayout(target) : null);
    const source = shown ?? (target ? buildDefaultLayout(this.id, target, name) : newOwnView(this.id));
    const copy = renewLayoutIds(structuredClone(source), this.id);
    const ofPage = { target: undefined, isDefault: undefined, mobile: undefined, folderId: undefined };
    assignChanges(copy, { ...ofPage, dates });
    renewNotes(this, copy);
    const added = addView(this, copy, name);
    copyPageSettings(this, from, added.id);
    return added;
  },

  /** Changes a view or layout. A name that another one has is not taken. */
  updateDashboard(this: PlanStore, id: string, changes: Changes<Dashboard>): void {
    const dashboard = this.edit('dashboards', id);
    if (!dashboard) return;
    const { name, ...others } = changes;
    this.checkpoint(name === undefined ? 'Changed the page' : 'Renamed the page');
    assignChanges(dashboard, others);
    if (name !== undefined && !this.nameRefused('view', name, id, dashboard.name)) dashboard.name = name;
  },

  setViewSide(this: PlanStore, id: string, side: NonNullable<Dashboard['side']>): void {
    this.updateDashboard(id, { side });
  },

  setLayoutWidth(this: PlanStore, id: string, width: NonNullable<Dashboard['width']>): void {
    this.updateDashboard(id, { width });
  },

  setLayoutHeight(this: PlanStore, id: string, height: NonNullable<Dashboard['height']>): void {
    this.updateDashboard(id, { height });
  },

  /** Runs an edit on a view or layout in place. */
  editDashboard(this: PlanStore, id: string, edit: (dashboard: Dashboard) => void): void {
    const dashboard = this.edit('dashboards', id);
    if (!dashboard) return;
    edit(dashboard);
  },

  /** Deletes a view or layout; pages that showed it go back to their default. */
  deleteDashboard(this: PlanStore, id: string): void {
    this.checkpoint('Deleted the view');
    this.data.dashboards = this.data.dashboards.filter((dashboard) => dashboard.id !== id);
    const picks = this.data.settings.layouts ?? {};
    for (const [target, picked] of Object.entries(picks)) if (picked === id) picks[target] = null;
  },

  /** Chooses in which half of the application a board is listed. */
  setBoardSide(this: PlanStore, boardId: string, side: BoardSide): void {
    const { [boardId]: _, ...others } = this.data.settings.boardSide ?? {};
    this.data.settings.boardSide = side === 'do' ? others : { ...others, [boardId]: side };
  },
};
