import { compareKeys, sortedBy } from '#foundation/ordering.ts';
import { recordById } from '#foundation/records.ts';
import { cutText } from '#foundation/text.ts';
import type { Note } from '#plan/document/note-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { isSecludedItem, secludedNotebookIds } from '#plan/lists/lists-on-pages.ts';
import { isBlankNotebookPage } from '#plan/notes/blank-page.ts';
import { noteDisplayTitle } from '#plan/notes/note-title.ts';
import type { WidgetLineRow, WidgetNote } from './content-types.ts';
import type { NoteWidgetFields } from './widget-config.ts';

/** The most characters of a note that a widget is given. */
export const maxWidgetBody = 6_000;

const maxLines = 300;
const maxLineLength = 500;
const longestLabel = 40;

const isPinned = ({ pinned, starred }: Note) => pinned === true || starred === true;

/** The notes that are not empty, the latest first. */
function latestNotes({ notes }: PlanDocument): Note[] {
  return sortedBy(
    notes.filter((note) => !note.deletedAt && !isBlankNotebookPage(note)),
    ({ updatedAt, createdAt }) => updatedAt ?? createdAt,
    (a, b) => compareKeys(b, a),
  );
}

/** The note that a widget shows: the chosen one, else the latest with a Priority Pin, else the latest of all. */
export function widgetNote(
  plan: PlanDocument,
  { noteId }: Pick<NoteWidgetFields, 'noteId'>,
): Note | undefined {
  if (noteId) {
    const chosen = recordById(plan.notes, noteId);
    return chosen?.deletedAt ? undefined : chosen;
  }
  // Notes of secluded notebooks and lists appear on the home screen only if they were chosen.
  const secluded = secludedNotebookIds(plan);
  const notes = latestNotes(plan).filter(
    (note) => !secluded.has(note.notebookId ?? '') && !isSecludedItem(plan, { note }),
  );
  return notes.find(isPinned) ?? notes[0];
}

/** The part of a note that a widget is given. */
export function noteOnWidget({ id, title, body }: Note): WidgetNote {
  const start = cutText(body, maxWidgetBody);
  return { id, title, body: start, ...(start !== body && { cut: true }) };
}

/** The lines of a note as a widget shows them. */
export function noteLines({ body }: Pick<Note, 'body'>): WidgetLineRow[] {
  const lines = cutText(body, maxWidgetBody).replaceAll('\r', '').split('\n');
  const last = lines.findLastIndex((line) => line.trim() !== '');
  return lines
    .slice(0, Math.min(last + 1, maxLines))
    .map((line) => ({ t: 'line', text: cutText(line, maxLineLength) }));
}

/** A note that can be chosen for a widget. */
export interface NoteChoice {
  id: string;
  label: string;
}

/** The notes that can be chosen for a widget, the latest first, those with a Priority Pin apart. */
export function noteChoices(plan: PlanDocument): { pinned: NoteChoice[]; rest: NoteChoice[] } {
  const notes = latestNotes(plan);
  const choiceOf = (note: Note) => ({
    id: note.id,
    label: noteDisplayTitle(note, 'Untitled', longestLabel),
  });
  return {
    pinned: notes.filter(isPinned).map(choiceOf),
    rest: notes.filter((note) => !isPinned(note)).map(choiceOf),
  };
}
