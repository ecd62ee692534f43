import { recordById } from '#foundation/records.ts';
import type { Note } from '#plan/document/note-types.ts';
import { assignChanges, type Changes, withoutAbsent } from '#plan/document/record-fields.ts';
import { trackEvent } from '#plan/document/usage-hooks.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** Which notes there are. */
export const noteReads = {
  /** The notes attached to a record. */
  notesFor(this: PlanStore, kind: Exclude<Note['attachedToType'], null | undefined>, id: string): Note[] {
    return this.data.notes.filter((note) => note.attachedToType === kind && note.attachedToId === id);
  },
};

/** Adding, changing and deleting notes. Commits don't stamp notes, so every operation here does. */
export const noteOperations = {
  /** Adds a note before all others. */
  addNote(this: PlanStore, fields: Changes<Note> = {}): Note {
    const now = new Date().toISOString();
    const note: Note = {
      title: '',
      body: '',
      attachedToType: null,
      attachedToId: null,
      pinned: false,
      createdAt: now,
      updatedAt: now,
      ...withoutAbsent(fields),
      id: this.id('n'),
    };
    if (note.pinned || note.starred) note.pinned = note.starred = true;
    else delete note.starred;
    this.data.notes.unshift(note);
    trackEvent('note_created', undefined, { type: 'note', id: note.id });
    return note;
  },

  /** Changes a note; the notebook in which it is filed counts as changed too. */
  updateNote(this: PlanStore, id: string, changes: Changes<Note>): void {
    const note = this.edit('notes', id);
    if (!note) return;
    const updatedAt = new Date().toISOString();
    assignChanges(note, { ...changes, updatedAt });
    const pad = this.edit('notepads', note.notebookId);
    if (pad) pad.updatedAt = updatedAt;
  },

  /** Puts a note into a column of its board, or takes it out of any. */
  setNoteLane(this: PlanStore, id: string, laneId: string | null): void {
    const note = this.edit('notes', id);
    if (!note) return;
    assignChanges(note, { laneId: laneId ?? undefined, updatedAt: new Date().toISOString() });
  },

  /** Gives a note the Priority Pin, or takes it away. */
  togglePinNote(this: PlanStore, id: string): void {
    const note = this.edit('notes', id);
    if (!note) return;
    const pinned = !note.pinned;
    const updatedAt = new Date().toISOString();
    assignChanges(note, { pinned, starred: pinned || undefined, updatedAt });
  },

  deleteNote(this: PlanStore, id: string): void {
    const note = recordById(this.data.notes, id);
    if (!note) return;
    this.deletion('Deleted the note');
    this.data.notes = this.data.notes.filter((other) => other !== note);
    this.pruneShortcuts();
  },
};
