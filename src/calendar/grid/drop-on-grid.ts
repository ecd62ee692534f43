import type { ClockTime, DayKey } from '#foundation/basic-types.ts';
import { clockOf, clockText } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import { currentDragItem } from '#foundation/ui/drag.ts';
import { allowDrop, hasPointerLeft } from '#foundation/ui/drop-targets.ts';
import type { Task } from '#plan/document/task-types.ts';
import { habitMinutes } from '#plan/habits/habit-day-plan.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { planTask } from '#tasks/change-task.ts';
import { linkToEventBox } from './drag-items.ts';
import { previewBox } from './draw-to-create.ts';
import { clampSlotStart, floorToSlot, leastItemMinutes } from './grid-geometry.ts';
import { GridLinkTarget } from './link-target.ts';
import type { TimeGridContext } from './time-grid-context.ts';

/** An item that is dragged from a list and can get a time. */
interface Dropped {
  title: string;
  minutes: number;
  /** Only set for tasks, because only they can be linked to an event. */
  task?: Task;
  plan: (day: DayKey, time: ClockTime) => void;
}

function draggedItem(store: PlanStore): Dropped | undefined {
  const { kind, id } = currentDragItem() ?? {};
  const task = kind === 'task' ? recordById(store.data.tasks, id) : undefined;
  const habit = kind === 'habit' ? recordById(store.data.habits, id) : undefined;
  if (task) {
    return {
      title: task.title,
      minutes: Math.max(leastItemMinutes, task.estimateMin || 0),
      task,
      plan: (day, time) => planTask(store, task.id, day, time, 'Put on the calendar'),
    };
  }
  return (
    habit && {
      title: habit.label,
      minutes: habitMinutes,
      plan: (day, time) =>
        store.batch('Put on the calendar', () => store.setHabitPlanTime(habit.id, day, time)),
    }
  );
}

/** Lets tasks and habits be dropped at a time of a day, and tasks on an event. */
export function bindGridDrop(context: TimeGridContext, column: HTMLElement, day: DayKey): void {
  const { store } = context;
  const links = new GridLinkTarget();
  let ghost: HTMLElement | undefined;
  let shown = '';
  const clear = () => {
    links.clear();
    ghost?.remove();
    ghost = undefined;
    shown = '';
  };
  const startAt = ({ clientY }: DragEvent) =>
    clampSlotStart(context, floorToSlot(context, clientY - column.getBoundingClientRect().top));

  column.addEventListener('dragover', (event) => {
    const item = draggedItem(store);
    if (!item) return;
    allowDrop(event);
    const over = event.target instanceof Element ? event.target.closest<HTMLElement>('.tg-event') : null;
    if (item.task) links.show(over ?? undefined, event.clientX);
    const start = startAt(event);
    const time = links.box ? '' : clockText(clockOf(start));
    if (time === shown) return;
    ghost?.remove();
    ghost = undefined;
    shown = time;
    if (!time) return;
    ghost = previewBox(context, start, start + item.minutes, item.title, ` · ${time}`);
    ghost.classList.add('is-drop');
    column.append(ghost);
  });
  column.addEventListener('dragleave', (event) => {
    if (hasPointerLeft(column, event)) clear();
  });
  column.addEventListener('drop', (event) => {
    const item = draggedItem(store);
    const { box } = links;
    clear();
    if (!item) return;
    event.preventDefault();
    event.stopPropagation();
    if (box && item.task) linkToEventBox(context, item.task, box);
    else item.plan(day, clockOf(startAt(event)));
  });
}
