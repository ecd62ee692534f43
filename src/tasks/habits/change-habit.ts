import { keepUnderPointer } from '#foundation/ui/under-pointer.ts';
import type { Habit } from '#plan/document/habit-types.ts';
import type { Changes } from '#plan/document/record-fields.ts';
import type { PlanStore } from '#store/plan-store.ts';

/**
 * Changes fields of a habit, as one step to undo with the given name. The button that was pressed for that stays under
 * the pointer, because it can bring or end suggestions above it.
 */
export function changeHabit(store: PlanStore, id: string, says: string, changes: Changes<Habit>): void {
  const change = () => store.batch(says, () => store.updateHabit(id, changes));
  const { event } = window;
  if (event?.type === 'click' && event.target instanceof HTMLElement) keepUnderPointer(event.target, change);
  else change();
}
