import { compareKeys } from '#foundation/ordering.ts';
import { recordById } from '#foundation/records.ts';
import { derived } from '#plan/document/derived.ts';
import type { Note, Notebook, NotebookSection } from '#plan/document/note-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Changes } from '#plan/document/record-fields.ts';
import { unfile } from '#plan/lists/orphaned-items.ts';
import { homeNotebookId } from '#plan/notes/home-notebook.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** A page and where it is filed. */
export interface PagePlace {
  pad: Notebook;
  section: NotebookSection;
  page: Note;
}

/**
 * Where a note is filed. A page whose section is gone counts as one of the first section, so that it is always shown.
 */
function placeOf(plan: PlanDocument, page: Note): PagePlace | null {
  const pad = recordById(plan.notepads, page.notebookId);
  const section = recordById(pad?.sections, page.sectionId) ?? pad?.sections[0];
  return pad && section ? { pad, section, page } : null;
}

const pagesBySection = derived((plan: PlanDocument): ReadonlyMap<string, readonly Note[]> => {
  const pages = new Map<string, Note[]>();
  for (const note of plan.notes) {
    const section = note.notebookId && placeOf(plan, note)?.section;
    if (!section) continue;
    const known = pages.get(section.id);
    if (known) known.push(note);
    else pages.set(section.id, [note]);
  }
  for (const each of pages.values()) {
    each.sort((a, b) => (a.pageOrder ?? 0) - (b.pageOrder ?? 0) || compareKeys(a.createdAt, b.createdAt));
  }
  return pages;
});

/** Which pages notebooks have. */
export const notebookPageReads = {
  /** The pages of a section, in order. */
  sectionPages(this: PlanStore, sectionId: string): readonly Note[] {
    return pagesBySection(this.data).get(sectionId) ?? [];
  },

  /** The pages of a notebook, section by section. */
  notebookPages(this: PlanStore, padId: string): Note[] {
    return this.notepad(padId)?.sections.flatMap((section) => this.sectionPages(section.id)) ?? [];
  },

  /** Finds a page with its notebook and section. Returns null for a note that is in no notebook. */
  findPage(this: PlanStore, id: string): PagePlace | null {
    const page = recordById(this.data.notes, id);
    return page ? placeOf(this.data, page) : null;
  },

  /** The `pageOrder` of a page that comes last in a section. */
  lastPageOrder(this: PlanStore, sectionId: string, page?: Note): number {
    const others = this.sectionPages(sectionId).filter((other) => other.id !== page?.id);
    return Math.max(-1, ...others.map((other) => other.pageOrder ?? 0)) + 1;
  },
};

/** The pages of notebooks, which are notes that are filed in a section. */
export const notebookPageOperations = {
  /** Makes an empty page at the end of a section. */
  blankPage(this: PlanStore, notebookId: string, sectionId: string, title = ''): Note {
    const now = new Date().toISOString();
    const page: Note = {
      id: this.id('n'),
      title,
      body: '',
      attachedToType: null,
      attachedToId: null,
      pinned: false,
      notebookId,
      sectionId,
      pageOrder: this.lastPageOrder(sectionId),
      createdAt: now,
      updatedAt: now,
    };
    this.data.notes.unshift(page);
    return page;
  },

  /** Adds a page at the end of a section; null when the notebook does not have the section. */
  addPage(this: PlanStore, padId: string, sectionId: string, title = ''): Note | null {
    if (!recordById(this.notepad(padId)?.sections, sectionId)) return null;
    const page = this.blankPage(padId, sectionId, title);
    return page;
  },

  updatePage(this: PlanStore, id: string, changes: Changes<Note>): void {
    this.updateNote(id, changes);
  },

  /** Deletes a page, unless it is the last one of its section. */
  deletePage(this: PlanStore, id: string): void {
    const place = this.findPage(id);
    if (place && this.sectionPages(place.section.id).length > 1) this.deleteNote(id);
  },

  /** Puts a page at a place in a section of its notebook; false when that would leave a section empty. */
  movePage(this: PlanStore, id: string, sectionId: string, position: number): boolean {
    const place = this.findPage(id);
    if (!place || !recordById(place.pad.sections, sectionId)) return false;
    const { section } = place;
    const page = this.edit(place.page);
    if (section.id !== sectionId && this.sectionPages(section.id).length < 2) return false;
    const others = this.sectionPages(sectionId).filter((other) => other.id !== id);
    const now = new Date().toISOString();
    page.sectionId = sectionId;
    others.toSpliced(Math.max(0, position), 0, page).forEach((each, pageOrder) => {
      if (each === page || each.pageOrder !== pageOrder)
        Object.assign(this.edit(each), { updatedAt: now, pageOrder });
    });
    return true;
  },

  /**
   * Files a note as the last page of a section, or of the notebook's first section if that is missing; or takes it out
   * of notebooks.
   */
  fileNote(this: PlanStore, id: string, padId: string | null, sectionId?: string): void {
    const note = this.edit('notes', id);
    if (!note) return;
    if (padId) {
      const sections = this.notepad(padId)?.sections;
      const section = recordById(sections, sectionId) ?? sections?.[0];
      if (!section) return;
      note.pageOrder = this.lastPageOrder(section.id, note);
      note.notebookId = padId;
      note.sectionId = section.id;
    } else unfile(note);
    note.updatedAt = new Date().toISOString();
  },

  /** Files a new note in a notebook. Without one, it goes to the first notebook of the current space, if any. */
  fileNewNote(this: PlanStore, id: string, padId?: string | null): void {
    const home = padId ?? homeNotebookId(this.data);
    if (home) this.fileNote(id, home);
  },

  /**
   * Deletes pages whose section or notebook is deleted. Pages that are attached to something stay as notes.
   */
  releasePages(this: PlanStore, isGone: (page: Note) => boolean): void {
    const now = new Date().toISOString();
    for (const note of this.data.notes) {
      if (!isGone(note) || !note.attachedToId) continue;
      const own = this.edit(note);
      unfile(own);
      own.updatedAt = now;
    }
    this.data.notes = this.data.notes.filter((note) => !isGone(note));
    this.pruneShortcuts();
  },
};
