import type { DayKey } from '#foundation/basic-types.ts';
import { recordById } from '#foundation/records.ts';
import { undoToast } from '#foundation/ui/toasts.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** Puts a task of the calendar on another day; it keeps its time. */
export function moveCalendarItemToDay(
  store: PlanStore,
  { kind, id }: { kind: string; id: string },
  day: DayKey,
  rerender: () => void,
): void {
  if (kind !== 'task') return;
  const task = recordById(store.data.tasks, id);
  if (!task || task.scheduledFor === day) return;
  store.scheduleTask(id, day, task.scheduledStart);
  rerender();
  undoToast(store, 'Moved', rerender);
}
