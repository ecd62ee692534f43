import { remembered } from '#foundation/reads.ts';
import type { Task } from '#plan/document/task-types.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** An item of the plan that can hold attachments. */
export interface AttachmentTarget {
  kind: 'task' | 'note';
  id: string;
}

/** Parts of the screens of a task that belong to other rooms. Each stands there once its room has given it. */
export interface TaskParts {
  /** Shows on a row to whom the task is assigned. */
  assigneeChip(store: PlanStore, task: Task): HTMLElement | null | undefined;
  /** Lets the person assign the task. */
  assigneeField(store: PlanStore, task: Task): HTMLElement;
  /** Shows the attachments of an item and takes new ones. */
  attachments(store: PlanStore, target: AttachmentTarget): HTMLElement;
  /** Takes files that are dropped on an element or pasted into it. */
  acceptFiles(elements: readonly HTMLElement[], store: PlanStore, target: AttachmentTarget): void;
}

/** What has been given so far. */
export const taskParts = remembered<Partial<TaskParts>>({});

/** Gives parts for the screens of a task. */
export function registerTaskParts(parts: Partial<TaskParts>): void {
  Object.assign(taskParts, parts);
}
