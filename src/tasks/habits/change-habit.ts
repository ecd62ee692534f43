import type { Habit } from '#plan/document/habit-types.ts';
import type { Changes } from '#plan/document/record-fields.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** Changes fields of a habit, as one step to undo with the given name. */
export function changeHabit(store: PlanStore, id: string, says: string, changes: Changes<Habit>): void {
  store.batch(says, () => store.updateHabit(id, changes));
}
