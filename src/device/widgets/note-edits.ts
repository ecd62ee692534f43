import { recordById } from '#foundation/records.ts';
import type { Note } from '#plan/document/note-types.ts';
import { plainTextToHtml } from '#plan/notes/markup.ts';
import { maxWidgetBody } from '#plan/widgets/widget-notes.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** A note as the person has left it on a widget. */
export interface NoteEdit {
  id: string;
  title?: string | null;
  body?: string | null;
  /** The text that the widget had been given. */
  base?: string | null;
  /** When it was written, in epoch milliseconds. */
  at: number;
}

/** An edit that need not be kept any longer. */
export type AppliedEdit = Pick<NoteEdit, 'id' | 'at'>;

const textOf = (value: unknown) => (typeof value === 'string' ? value : '');

const withoutFirstBreak = (text: string) => text.replace(/^\r?\n/, '');

/** What was written behind a text that the widget or the application knows, or nothing when that was rewritten. */
function addedText(current: string, base: string, edited: string): string | undefined {
  const hasBase = edited.startsWith(base);
  // What the application has taken off the end of the base must not count as added.
  const isShortened = hasBase && current.length < base.length;
  if (current && !isShortened && edited.startsWith(current)) return edited.slice(current.length);
  if (!hasBase) return undefined;
  const added = edited.slice(base.length);
  const words = withoutFirstBreak(added);
  const isOwnLine = words !== added || !base || base.endsWith('\n');
  // "Butter" is not there yet because "Peanut butter" is.
  const isThere = isOwnLine ? `\n${current}`.endsWith(`\n${words}`) : current.endsWith(words);
  if (isThere || !words) return '';
  if (!current) return words;
  return words === added ? `\n${added}` : added;
}

const plainText = (body: string): Pick<Note, 'body' | 'html'> => ({ body, html: plainTextToHtml(body) });

const isPlain = ({ body, html }: Note) => !html || html === plainTextToHtml(body);

function withAdded(note: Note, added: string): Pick<Note, 'body' | 'html'> {
  const { body, html = '' } = note;
  if (isPlain(note)) return plainText(body + added);
  return { body: body + added, html: html + plainTextToHtml(withoutFirstBreak(added)) };
}

/** What an edit changes of the text of a note, if anything; undefined when it has no place there any more. */
function changedText(note: Note, edit: NoteEdit): Partial<Pick<Note, 'body' | 'html'>> | undefined {
  const [body, base] = [textOf(edit.body), textOf(edit.base)];
  if (body === base || body === note.body) return {};
  const added = addedText(note.body, base, body);
  if (added !== undefined) return added ? withAdded(note, added) : {};
  if (note.body.length <= maxWidgetBody) return plainText(body);
  // A widget has only the beginning of a longer note, and what it says must not take the place of all.
  return base && note.body.startsWith(base) && isPlain(note)
    ? plainText(body + note.body.slice(base.length))
    : undefined;
}

/** The title after an edit. Who writes the text under a title that was changed meanwhile does not mean to change it back. */
function changedTitle({ title, history = [] }: Note, edit: NoteEdit): string {
  const given = textOf(edit.title);
  const isFormer = history.some(({ field, from = '' }) => field === 'title' && from === given);
  return isFormer && textOf(edit.body) !== textOf(edit.base) ? title : given;
}

/**
 * Takes what was written on widgets into the plan. What was added there is added to what the note says by now. Gives the
 * edits that need not be kept any longer.
 */
export function mergeNoteEdits(store: PlanStore, edits: readonly NoteEdit[]): AppliedEdit[] {
  const known = edits.filter(({ id }) => typeof id === 'string');
  for (const edit of known) {
    const note = recordById(store.data.notes, edit.id);
    const text = note && changedText(note, edit);
    if (!text) continue;
    const title = changedTitle(note, edit);
    if (title !== note.title || 'body' in text) store.updateNote(note.id, { title, ...text });
  }
  return known.map(({ id, at }) => ({ id, at }));
}
