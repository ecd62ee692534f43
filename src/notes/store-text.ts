import { recordById } from '#foundation/records.ts';
import type { RichEditorOptions } from '#notes/editor/editor-options.ts';
import { isRemoval } from '#plan/changes/trash.ts';
import type { Note } from '#plan/document/note-types.ts';
import { noteHtml } from '#plan/notes/markup.ts';
import { noteDisplayTitle } from '#plan/notes/note-title.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** Takes a note out of the trash, with all that belongs to it. Whoever writes in it has no step to undo for that. */
function takeFromTrash(store: PlanStore, noteId: string): void {
  for (const { id, changes } of store.trash) {
    const removals = changes.filter(isRemoval);
    if (!removals.some((removal) => removal.key === 'notes' && removal.id === noteId)) continue;
    // What was deleted along with it stays in the trash.
    const only = removals.length > 1 ? noteId : undefined;
    store.applying(() => store.restoreFromTrash(id, only));
    return;
  }
}

/**
 * Lets an editor show and save the text of a note. If the note was deleted elsewhere, further text brings it back, or
 * gets a new note if the trash no longer has it.
 */
export function noteText(
  store: PlanStore,
  note: Note,
): Pick<RichEditorOptions, 'html' | 'save' | 'nameNow'> & { latest: () => Note | undefined } {
  let last = note;
  const latest = () => {
    const stored = recordById(store.data.notes, last.id);
    if (stored) last = stored;
    return stored;
  };
  const save = (html: string, body: string) => {
    if (!latest() && body.trim()) takeFromTrash(store, last.id);
    if (latest()) store.updateNote(last.id, { html, body });
    else if (body.trim()) {
      const { title, notebookId, sectionId } = last;
      // From now on, further text is saved in the new note.
      last = store.addNote({ title, html, body });
      if (store.notepad(notebookId)) store.fileNote(last.id, notebookId ?? null, sectionId);
    }
  };
  return {
    html: noteHtml(note),
    latest,
    save,
    nameNow() {
      const stored = latest();
      return stored && noteDisplayTitle(stored);
    },
  };
}
