import type { ClockTime, DayKey } from '#foundation/basic-types.ts';
import type { Changes } from '#plan/document/record-fields.ts';
import type { Task } from '#plan/document/task-types.ts';
import type { PlanStore } from '#store/plan-store.ts';

// The store's own operations for these open no step: they are also parts of larger ones.

/** Changes fields of a task, as one step that the person can take back under the given name. */
export function changeTask(store: PlanStore, id: string, says: string, changes: Changes<Task>): void {
  store.batch(says, () => store.updateTask(id, changes));
}

/** What lets a task rest in Someday. */
export const restInSomeday: Changes<Task> = {
  reviewOff: true,
  scheduledFor: null,
  scheduledStart: null,
  shortlisted: false,
};

/** Plans a task for a day and time, or for none, as one step that the person can take back. */
export function planTask(
  store: PlanStore,
  id: string,
  day: DayKey | null,
  start: ClockTime | null,
  says = 'Changed the day',
): void {
  store.batch(says, () => store.scheduleTask(id, day, start));
}

/** Sets the day by which a task must be done, or takes it off, as one step that the person can take back. */
export function changeDeadline(store: PlanStore, id: string, day: DayKey | null): void {
  store.batch('Changed the deadline', () => store.setTaskDeadline(id, day));
}
