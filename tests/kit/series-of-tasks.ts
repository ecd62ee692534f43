import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';

// For plans with one repeating task.

/** The open task with which the series goes on. */
export const openIn = ({ tasks }: PlanDocument): Task | undefined =>
  tasks.find(({ id, status }) => status === 'open' && !tasks.some(({ spawnedFrom }) => spawnedFrom === id));

/** The last task of the series that is done. */
export const lastDoneIn = ({ tasks }: PlanDocument): Task | undefined =>
  tasks
    .filter(({ status }) => status === 'done')
    .toSorted((one, other) => String(one.scheduledFor).localeCompare(String(other.scheduledFor)))
    .at(-1);
