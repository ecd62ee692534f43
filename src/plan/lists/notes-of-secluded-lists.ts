import { recordById } from '#foundation/records.ts';
import type { PlanList } from '#plan/document/board-types.ts';
import type { Note } from '#plan/document/note-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { goalsOfNote, listsOfNote } from '#plan/links/record-links.ts';
import { isListSecluded } from './lists-on-pages.ts';

/** The notes on a secluded list, and on its tasks. Nobody sees them elsewhere as long as it is there. */
export interface NotesOfSecludedList {
  /** Those that are only there, and would be on no list without it. */
  onlyThere: Note[];
  /** Those that have another place, where they will be seen without it. */
  alsoElsewhere: Note[];
}

/** Whether a note has a place beside a list and its tasks. */
function isElsewhere(plan: PlanDocument, note: Note, listId: string): boolean {
  const { attachedToType: kind, attachedToId } = note;
  const task = kind === 'task' ? recordById(plan.tasks, attachedToId) : undefined;
  return (
    recordById(plan.notepads, note.notebookId) !== undefined ||
    goalsOfNote(note).some((id) => recordById(plan.goals, id)) ||
    listsOfNote(note).some((id) => id !== listId && recordById(plan.lists, id)) ||
    (task !== undefined && task.listId !== listId) ||
    kind === 'project' ||
    kind === 'pillar'
  );
}

/** The notes that come out of hiding when a secluded list is deleted. Of any other list, there are none. */
export function notesOfSecludedList(plan: PlanDocument, { id, secluded }: PlanList): NotesOfSecludedList {
  const isThere = (note: Note) =>
    listsOfNote(note).includes(id) ||
    (note.attachedToType === 'task' && recordById(plan.tasks, note.attachedToId)?.listId === id);
  const notes = secluded ? plan.notes.filter(isThere) : [];
  const staysApart = (note: Note) =>
    recordById(plan.notepads, note.notebookId)?.secluded ||
    listsOfNote(note).some((other) => other !== id && isListSecluded(plan, other));
  return {
    onlyThere: notes.filter((note) => !isElsewhere(plan, note, id)),
    alsoElsewhere: notes.filter((note) => isElsewhere(plan, note, id) && !staysApart(note)),
  };
}
