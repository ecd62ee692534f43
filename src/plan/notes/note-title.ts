import { cutText } from '#foundation/text.ts';
import type { Note } from '#plan/document/note-types.ts';

const longestLine = 60;

/** What a note is called: its title, else the beginning of its text. */
export function noteDisplayTitle(
  { title, body }: Pick<Note, 'title' | 'body'>,
  untitled = 'Untitled note',
  longest = longestLine,
): string {
  const [firstLine = ''] = body.trim().split('\n', 1);
  return title.trim() || cutText(firstLine, longest).trim() || untitled;
}

/** What a page of a notebook is called. */
export const pageDisplayTitle = (page: Pick<Note, 'title' | 'body'>): string =>
  noteDisplayTitle(page, 'Untitled page');
