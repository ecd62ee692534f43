import type { Note } from '#plan/document/note-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { boardInPlaceOf } from './converted-boards.ts';
import { captureList, ensureInbox, isUnfiled } from './inbox.ts';

/** Takes a page out of its notebook; it stays as a note. */
export function unfile(note: Note): void {
  delete note.notebookId;
  delete note.sectionId;
  delete note.pageOrder;
}

/**
 * Moves records whose list, goal or notebook no longer exists to a place where they are visible: tasks go to the
 * capture list, and pages become notes of their own. Such records come back from the trash or from another device after
 * their place was deleted. Returns the records that were moved. If no place was deleted, only the records that came
 * back need to be passed.
 */
export function findHomes(
  plan: PlanDocument,
  { tasks, notes }: Pick<PlanDocument, 'tasks' | 'notes'> = plan,
): (Task | Note)[] {
  const moved: (Task | Note)[] = [];
  const lists = new Set(plan.lists.map(({ id }) => id));
  const goals = new Set(plan.goals.map(({ id }) => id));
  for (const task of tasks) {
    const lostGoal = task.goalId && !goals.has(task.goalId) ? task.goalId : undefined;
    if (lostGoal) {
      // What was added to a goal while it became a list goes along.
      const list = isUnfiled(plan, task) ? boardInPlaceOf(plan, { kind: 'goal', id: lostGoal }) : undefined;
      if (list) task.listId = list.id;
      task.goalId = null;
    }
    const isHomeless = !lists.has(task.listId);
    // What was added while a goal was a list stays with it when that is undone.
    if (isHomeless) task.goalId ??= boardInPlaceOf(plan, { kind: 'list', id: task.listId })?.id ?? null;
    if (isHomeless) task.listId = (captureList(plan) ?? ensureInbox(plan)).id;
    if (isHomeless || lostGoal) moved.push(task);
  }
  // A page that has lost only its section needs no change: it is shown in the first section of its notebook.
  const notebooks = new Set(plan.notepads.map(({ id }) => id));
  for (const note of notes) {
    if (!note.notebookId || notebooks.has(note.notebookId)) continue;
    unfile(note);
    moved.push(note);
  }
  return moved;
}
