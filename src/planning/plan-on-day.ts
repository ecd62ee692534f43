import type { DayKey } from '#foundation/basic-types.ts';
import { undoToast } from '#foundation/ui/toasts.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { planTask } from '#tasks/change-task.ts';

/** Plans a task for a day without a time, and shows a toast with Undo. */
export function planOnDay(store: PlanStore, taskId: string, day: DayKey, says: string): void {
  planTask(store, taskId, day, null, says);
  undoToast(store, says);
}
