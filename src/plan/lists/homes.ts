import type { Note } from '#plan/document/note-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { captureList } from './board-reads.ts';
import { ensureInbox } from './inbox.ts';

/** Takes a page out of its notebook; it stays as a note. */
export function unfile(note: Note): void {
  delete note.notebookId;
  delete note.sectionId;
  delete note.pageOrder;
}

/**
 * Gives a place where it is seen to all that lies on something that is gone: tasks move to the capture list, pages
 * become notes of their own. A record can come back, from the trash or from another device, after its place went.
 */
export function findHomes(plan: PlanDocument): void {
  const lists = new Set(plan.lists?.map(({ id }) => id));
  const goals = new Set(plan.goals.map(({ id }) => id));
  for (const task of plan.tasks) {
    if (!lists.has(task.listId)) task.listId = (captureList(plan) ?? ensureInbox(plan)).id;
    if (task.goalId && !goals.has(task.goalId)) task.goalId = null;
  }
  // A page whose section alone is gone shows in the first one of its notebook.
  const notebooks = new Set(plan.notepads?.map(({ id }) => id));
  for (const note of plan.notes) if (note.notebookId && !notebooks.has(note.notebookId)) unfile(note);
}
