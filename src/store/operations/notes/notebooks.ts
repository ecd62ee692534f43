import { orderAfter } from '#foundation/ordering.ts';
import { recordById } from '#foundation/records.ts';
import type { Notebook, NotebookSection } from '#plan/document/note-types.ts';
import { assignChanges, type Changes } from '#plan/document/record-fields.ts';
import { trackEvent } from '#plan/document/usage-hooks.ts';
import { currentSpaceId } from '#plan/lists/current-space.ts';
import { moveInList } from '#plan/pages/reorder.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** Which notebooks there are. */
export const notebookReads = {
  notepad(this: PlanStore, id: string | null | undefined): Notebook | undefined {
    return recordById(this.data.notepads, id);
  },
};

/** Notebooks and their sections. A notebook has at least one section, and each begins with a blank page. */
export const notebookOperations = {
  /** Adds a notebook as the last one, with one section and one page. */
  addNotepad(
    this: PlanStore,
    name: string,
    first: { section?: string; title?: string; body?: string } = {},
  ): Notebook {
    const section: NotebookSection = { id: this.id('ns'), name: first.section?.trim() || 'Notes' };
    const spaceId = currentSpaceId();
    const pad: Notebook = {
      id: this.id('np'),
      name: name.trim() || 'Notebook',
      sections: [section],
      order: orderAfter(this.data.notepads),
      createdAt: new Date().toISOString(),
      ...(spaceId && { spaceId }),
    };
    this.data.notepads.push(pad);
    const page = this.blankPage(pad.id, section.id, first.title);
    if (first.body) page.body = first.body;
    trackEvent('notepad_created', undefined, { type: 'notebook', id: pad.id });
    return pad;
  },

  updateNotepad(this: PlanStore, id: string, changes: Changes<Notebook>): void {
    const pad = this.edit('notepads', id);
    if (!pad) return;
    assignChanges(pad, changes);
  },

  /** Deletes a notebook with its pages, except those that are attached to something. */
  deleteNotepad(this: PlanStore, id: string): void {
    this.deletion('Deleted a notebook');
    const pad = this.notepad(id);
    if (!pad) return;
    this.data.notepads = this.data.notepads.filter((other) => other !== pad);
    this.releasePages((page) => page.notebookId === id);
  },

  /** Puts a notebook at another place among the notebooks. */
  moveNotepad(this: PlanStore, id: string, position: number): void {
    const pad = this.notepad(id);
    if (!pad) return;
    const sorted = this.data.notepads.toSorted((a, b) => a.order - b.order);
    moveInList(sorted, pad, position).forEach((each, order) => {
      this.edit(each).order = order;
    });
  },

  addSection(this: PlanStore, padId: string, name: string): NotebookSection | null {
    const pad = this.edit('notepads', padId);
    if (!pad) return null;
    const section: NotebookSection = { id: this.id('ns'), name: name.trim() || 'New section' };
    pad.sections.push(section);
    this.blankPage(padId, section.id);
    return section;
  },

  setSectionHue(this: PlanStore, padId: string, sectionId: string, hue: number | null): void {
    const section = recordById(this.edit('notepads', padId)?.sections, sectionId);
    if (!section) return;
    assignChanges(section, { hue: hue ?? undefined });
  },

  renameSection(this: PlanStore, padId: string, sectionId: string, typedName: string): void {
    const section = recordById(this.edit('notepads', padId)?.sections, sectionId);
    const name = typedName.trim();
    if (!section || !name) return;
    section.name = name;
  },

  /** Deletes a section with its pages, except those that are attached to something; the last section stays. */
  deleteSection(this: PlanStore, padId: string, sectionId: string): void {
    const pad = this.edit('notepads', padId);
    if (!pad || pad.sections.length < 2) return;
    this.deletion('Deleted a section');
    pad.sections = pad.sections.filter((section) => section.id !== sectionId);
    // Without a tomb, another device would add the section to the notebook again.
    this.bury(sectionId);
    this.releasePages((page) => page.notebookId === padId && page.sectionId === sectionId);
  },

  /** Puts a section at another place in its notebook. */
  moveSection(this: PlanStore, padId: string, sectionId: string, position: number): void {
    const pad = this.edit('notepads', padId);
    const section = recordById(pad?.sections, sectionId);
    if (!pad || !section) return;
    pad.sections = [...moveInList(pad.sections, section, position)];
  },
};
