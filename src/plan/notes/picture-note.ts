import type { Note } from '#plan/document/note-types.ts';
import { sketchesOf } from './sketch/sketches.ts';

/** The title of a note that was made from a picture. */
export const pictureNoteTitle = 'Picture';

/** Whether a note was made from a picture that it no longer has, and nobody has put anything else on it. */
export function hasLostItsPicture(note: Note): boolean {
  const { title, body, imageId, imageUrl, attachments } = note;
  if (title !== pictureNoteTitle || body.trim() || imageId || imageUrl || attachments?.length) return false;
  return sketchesOf(note).length === 0;
}
