import { cutText } from '#foundation/text.ts';
import type { Note } from '#plan/document/note-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { notesOfTask } from '#plan/links/record-links.ts';

const longestTitle = 200;

/** The tasks made from a note or linked to it. */
export function tasksOfNote(plan: PlanDocument, noteId: string): Task[] {
  return plan.tasks.filter((task) => task.status !== 'released' && notesOfTask(task).includes(noteId));
}

/** The title for a task that is made from a note: the title of the note, or its first line. */
export function taskTitleFromNote({ title, body }: Pick<Note, 'title' | 'body'>): string {
  const firstLine = body
    .split('\n')
    .map((line) => line.trim())
    .find(Boolean);
  return cutText(title || firstLine || 'New task', longestTitle);
}
