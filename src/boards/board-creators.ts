import type { BoardRef } from '#foundation/basic-types.ts';
import type { Note } from '#plan/document/note-types.ts';
import type { Changes } from '#plan/document/record-fields.ts';
import { defaultNewTaskDay } from '#plan/tasks/new-task-day.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** Creates tasks and notes on a board. */
export interface BoardCreators {
  /** Returns the id of the new task. */
  task: (title: string) => string;
  note: (title: string, body?: string, laneId?: string, extra?: Changes<Note>) => Note;
}

/** Returns the functions that create tasks and notes on a board. If a lane is given, tasks are put into it. */
export function boardCreators(store: PlanStore, { kind, id }: BoardRef, laneId?: string): BoardCreators {
  return {
    task: (title) =>
      store.batch('Added a task', () => {
        const task = store.addTask(title);
        if (kind === 'list') store.moveTaskToList(task.id, id);
        else store.fileTaskUnder(task.id, kind, id);
        // The lane comes last, because it may stand for another day than the default one.
        const day = defaultNewTaskDay(store.data, task.listId);
        if (day) store.scheduleTask(task.id, day);
        if (laneId) store.setTaskLane(task.id, laneId);
        return task.id;
      }),
    note: (title, body, noteLaneId, extra) =>
      store.addNote({
        ...extra,
        title,
        ...(body && { body }),
        attachedToType: kind,
        attachedToId: id,
        ...(noteLaneId && { laneId: noteLaneId }),
      }),
  };
}
