import { recordById } from '#foundation/records.ts';
import type { Note } from '#plan/document/note-types.ts';
import { htmlToPlainText, noteHtml } from '#plan/notes/markup.ts';
import { mergeMarkup } from '#plan/sync/merge-texts.ts';
import type { PlanStore } from '#store/plan-store.ts';

/**
 * Gives what stores the text that is written on a note. What another device has written there meanwhile stays; and when
 * it has deleted the note, the words get a new one.
 */
export function noteTextKeeper(store: PlanStore, note: Note): (html: string, body: string) => void {
  let known = noteHtml(note);
  let { id } = note;
  const { title, notebookId, sectionId } = note;
  return (html, body) => {
    const now = recordById(store.data.notes, id);
    if (!now) {
      if (!body.trim()) return;
      // Whoever goes on writing writes there from now on.
      ({ id } = store.addNote({ title, html, body }));
      if (store.notepad(notebookId)) store.fileNote(id, notebookId ?? null, sectionId);
      known = html;
      return;
    }
    const stored = noteHtml(now);
    const merged = stored === known ? html : mergeMarkup(known, html, stored);
    const isMerged = merged !== html;
    store.updateNote(id, { html: merged, body: isMerged ? htmlToPlainText(merged) : body });
    // The editor goes on from its own words.
    known = isMerged ? html : noteHtml(now);
  };
}
