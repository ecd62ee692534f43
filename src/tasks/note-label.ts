import { cutText } from '#foundation/text.ts';
import type { Note } from '#plan/document/note-types.ts';

/** A short name for a note: its title, else the first line of its text. */
export function noteLabel({ title, body }: Pick<Note, 'title' | 'body'>, longestLine = 40): string {
  const [firstLine = ''] = body.trim().split('\n', 1);
  return title.trim() || cutText(firstLine, longestLine).trim() || 'Untitled';
}
