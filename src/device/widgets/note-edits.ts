import { recordById } from '#foundation/records.ts';
import type { Note } from '#plan/document/note-types.ts';
import { plainTextToHtml } from '#plan/notes/markup.ts';
import { maxWidgetBody } from '#plan/widgets/widget-notes.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** A note as the person has edited it on a widget. */
export interface NoteEdit {
  id: string;
  title?: string | null;
  body?: string | null;
  /** The text that the widget had shown before. */
  base?: string | null;
  /** When it was edited, in epoch milliseconds. */
  at: number;
}

/** An edit that can be deleted. */
export type AppliedEdit = Pick<NoteEdit, 'id' | 'at'>;

const textOf = (value: unknown) => (typeof value === 'string' ? value : '');

const withoutFirstBreak = (text: string) => text.replace(/^\r?\n/, '');

/**
 * The text that was added at the end of what the widget or the application had shown. Undefined if the existing text
 * was changed.
 */
function addedText(current: string, base: string, edited: string): string | undefined {
  const hasBase = edited.startsWith(base);
  // Text that the application has removed from the end of the base must not count as added.
  const isShortened = hasBase && current.length < base.length;
  if (current && !isShortened && edited.startsWith(current)) return edited.slice(current.length);
  if (!hasBase) return undefined;
  const added = edited.slice(base.length);
  const words = withoutFirstBreak(added);
  const isOwnLine = words !== added || !base || base.endsWith('\n');
  // For example, "Butter" still has to be added even if the text ends with "Peanut butter".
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

/** The changes of a note's text that an edit makes. Undefined if the edit can't be applied any more. */
function changedText(note: Note, edit: NoteEdit): Partial<Pick<Note, 'body' | 'html'>> | undefined {
  const [body, base] = [textOf(edit.body), textOf(edit.base)];
  if (body === base || body === note.body) return {};
  const added = addedText(note.body, base, body);
  if (added !== undefined) return added ? withAdded(note, added) : {};
  if (note.body.length <= maxWidgetBody) return plainText(body);
  // A widget only has the start of a longer note, which must not replace the whole text.
  return base && note.body.startsWith(base) && isPlain(note)
    ? plainText(body + note.body.slice(base.length))
    : undefined;
}

/**
 * The title after an edit. If the edit has an older title of the note, the person only wanted to change the text, so
 * the current title is kept.
 */
function changedTitle({ title, history = [] }: Note, edit: NoteEdit): string {
  const given = textOf(edit.title);
  const isFormer = history.some(({ field, from = '' }) => field === 'title' && from === given);
  return isFormer && textOf(edit.body) !== textOf(edit.base) ? title : given;
}

/**
 * Applies edits from widgets to the plan. Text that was added on a widget is added to the current text of the note.
 * Returns the edits that can be deleted.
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
