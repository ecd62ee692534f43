import { recordById } from '#foundation/records.ts';
import type { RichEditorOptions } from '#notes/editor/editor-options.ts';
import type { Note } from '#plan/document/note-types.ts';
import { noteHtml } from '#plan/notes/markup.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** Lets an editor show and save the text of a note. If the note was deleted elsewhere, the text gets a new note. */
export function noteText(
  store: PlanStore,
  note: Note,
): Pick<RichEditorOptions, 'html' | 'save'> & { latest: () => Note | undefined } {
  let last = note;
  const latest = () => {
    const stored = recordById(store.data.notes, last.id);
    if (stored) last = stored;
    return stored;
  };
  const save = (html: string, body: string) => {
    if (latest()) store.updateNote(last.id, { html, body });
    else if (body.trim()) {
      const { title, notebookId, sectionId } = last;
      // From now on, further text is saved in the new note.
      last = store.addNote({ title, html, body });
      if (store.notepad(notebookId)) store.fileNote(last.id, notebookId ?? null, sectionId);
    }
  };
  return { html: noteHtml(note), latest, save };
}
