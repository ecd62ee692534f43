import type { ClockTime, DayKey } from '#foundation/basic-types.ts';
import type { Changes } from '#plan/document/record-fields.ts';
import type { Task } from '#plan/document/task-types.ts';
import type { PlanStore } from '#store/plan-store.ts';

// These functions wrap operations of the store that don't open an undo step themselves, because they are also used
// inside larger steps.

/** Changes fields of a task, as one step to undo with the given name. */
export function changeTask(store: PlanStore, id: string, says: string, changes: Changes<Task>): void {
  store.batch(says, () => store.updateTask(id, changes));
}

/** The fields that move a task to Someday. */
export const restInSomeday: Changes<Task> = {
  reviewOff: true,
  scheduledFor: null,
  scheduledStart: null,
  shortlisted: false,
};

/** Sets the day and time of a task, or removes them, as one step to undo. */
export function planTask(
  store: PlanStore,
  id: string,
  day: DayKey | null,
  start: ClockTime | null,
  says = 'Changed the day',
): void {
  store.batch(says, () => store.scheduleTask(id, day, start));
}

/** Sets or removes the deadline of a task, as one step to undo. */
export function changeDeadline(store: PlanStore, id: string, day: DayKey | null): void {
  store.batch('Changed the deadline', () => store.setTaskDeadline(id, day));
}
