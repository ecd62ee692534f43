import { recordById } from '#foundation/records.ts';
import type { Note } from '#plan/document/note-types.ts';
import { htmlToPlainText, noteHtml } from '#plan/notes/markup.ts';
import { mergeMarkup } from '#plan/sync/merge-texts.ts';
import type { PlanStore } from '#store/plan-store.ts';

/**
 * Creates the function that saves the text of a note. Text that another device has written in the meantime is merged.
 * If the note was deleted elsewhere, the text gets a new note.
 */
export function noteTextKeeper(store: PlanStore, note: Note): (html: string, body: string) => void {
  let known = noteHtml(note);
  let { id } = note;
  const { title, notebookId, sectionId } = note;
  return (html, body) => {
    const now = recordById(store.data.notes, id);
    if (!now) {
      if (!body.trim()) return;
      // From now on, further text is saved in the new note.
      ({ id } = store.addNote({ title, html, body }));
      if (store.notepad(notebookId)) store.fileNote(id, notebookId ?? null, sectionId);
      known = html;
      return;
    }
    const stored = noteHtml(now);
    const merged = stored === known ? html : mergeMarkup(known, html, stored);
    const isMerged = merged !== html;
    store.updateNote(id, { html: merged, body: isMerged ? htmlToPlainText(merged) : body });
    // The editor doesn't show the merged text yet, so the next change is compared with the editor's own text.
    known = isMerged ? html : noteHtml(now);
  };
}
