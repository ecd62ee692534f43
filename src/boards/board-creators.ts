import type { BoardRef } from '#foundation/basic-types.ts';
import type { Note } from '#plan/document/note-types.ts';
import type { Changes } from '#plan/document/record-fields.ts';
import { defaultNewTaskDay } from '#plan/tasks/new-task-day.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** Makes tasks and notes on a board. */
export interface BoardCreators {
  /** Gives the id of the new task. */
  task: (title: string) => string;
  note: (title: string, body?: string, laneId?: string, extra?: Changes<Note>) => Note;
}

/** What makes tasks and notes on a board; tasks go into the lane if one is given. */
export function boardCreators(store: PlanStore, { kind, id }: BoardRef, laneId?: string): BoardCreators {
  return {
    task: (title) =>
      store.batch('Added a task', () => {
        const task = store.addTask(title);
        if (kind === 'list') store.moveTaskToList(task.id, id);
        else store.fileTaskUnder(task.id, kind, id);
        // The lane has the last word: one that stands for a day would otherwise not hold what was put there.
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
