import { moveCalendarItemToDay } from '#calendar/events/move-to-day.ts';
import type { DayKey } from '#foundation/basic-types.ts';
import { recordById } from '#foundation/records.ts';
import { isDraggedFrom } from '#foundation/ui/drag.ts';
import { bindDropTarget } from '#foundation/ui/drop-targets.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { planTask } from '#tasks/change-task.ts';
import type { DropOff } from './grid-box.ts';
import { isUntimedOn } from './untimed-tasks.ts';

/** Lets tasks, or also events, be dropped on a day that is shown without hours. They keep their time. */
export function bindDayDrop(
  store: PlanStore,
  element: HTMLElement,
  day: DayKey,
  kinds: readonly ('task' | 'event')[] = ['task'],
): void {
  bindDropTarget(element, {
    kind: kinds,
    accepts: ({ kind, id }) =>
      !isDraggedFrom(element) && (kind === 'event' || recordById(store.data.tasks, id)?.scheduledFor !== day),
    drop: (item) => void moveCalendarItemToDay(store, item, day),
  });
}

/** Lets tasks be dropped above the hours of a day, such as on its name. They get that day, without a time. */
export function bindUntimedDrop(store: PlanStore, element: HTMLElement, day: DayKey): void {
  // Boxes of the hours follow the pointer by themselves, and find the element by this.
  element.dataset.untimedDrop = day;
  bindDropTarget(element, {
    kind: 'task',
    accepts: ({ id }) => {
      const task = recordById(store.data.tasks, id);
      return task !== undefined && !isUntimedOn(task, day) && !isDraggedFrom(element);
    },
    drop: ({ id }) => planTask(store, id, day, null),
  });
}

/** The same for the box of a task, which is dragged from the hours. */
export function untimedDropOff(store: PlanStore, taskId: string): DropOff {
  return {
    on: '[data-untimed-drop]',
    drop: ({ dataset }) => planTask(store, taskId, dataset.untimedDrop ?? null, null),
  };
}
