import type { Note } from '#plan/document/note-types.ts';
import { sketchesOf } from './sketch/sketches.ts';

/** Whether a note is a notebook page that nothing was put on yet. */
export function isBlankNotebookPage(note: Note): boolean {
  const { notebookId, title, body, imageId, imageUrl, attachments } = note;
  if (!notebookId || title.trim() || body.trim() || imageId || imageUrl || attachments?.length) return false;
  return sketchesOf(note).length === 0;
}
