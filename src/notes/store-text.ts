import { recordById } from '#foundation/records.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** Stores what was written on a note. When another device has deleted the note meanwhile, the words get a new one. */
export function storeNoteText(store: PlanStore, noteId: string, html: string, body: string): void {
  if (recordById(store.data.notes, noteId)) store.updateNote(noteId, { html, body });
  else if (body.trim()) store.addNote({ html, body });
}
