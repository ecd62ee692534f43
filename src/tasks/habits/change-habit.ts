import type { Habit } from '#store/model/habit-types.ts';
import type { Changes } from '#store/model/record-fields.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** Changes fields of a habit, as one step that the person can take back under the given name. */
export function changeHabit(store: PlanStore, id: string, says: string, changes: Changes<Habit>): void {
  store.batch(says, () => store.updateHabit(id, changes));
}
