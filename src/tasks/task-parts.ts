import { reactive } from '#foundation/signals.ts';
import type { Task } from '#plan/document/task-types.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** An item of the plan that can have attachments. */
export interface AttachmentTarget {
  kind: 'task' | 'note';
  id: string;
}

/** Parts of the task screens that belong to other rooms. While one isn't registered, the screens do without it. */
export interface TaskParts {
  /** Shows on a row to whom the task is assigned. */
  assigneeChip(store: PlanStore, task: Task): HTMLElement | null | undefined;
  /** The field for assigning the task. */
  assigneeField(store: PlanStore, task: Task): HTMLElement;
  /** Shows the attachments of an item, with a button that adds more. */
  attachments(store: PlanStore, target: AttachmentTarget): HTMLElement;
  /** Lets files be attached by dropping them on an element or pasting them into it. */
  acceptFiles(elements: readonly HTMLElement[], store: PlanStore, target: AttachmentTarget): void;
}

/** The registered parts. */
export const taskParts = reactive<Partial<TaskParts>>({});

export function registerTaskParts(parts: Partial<TaskParts>): void {
  Object.assign(taskParts, parts);
}
