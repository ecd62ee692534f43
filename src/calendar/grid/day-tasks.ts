import './day-tasks.css';
import type { DayKey } from '#foundation/basic-types.ts';
import { shortDayLabel } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import { plural } from '#foundation/text.ts';
import { makeDraggable } from '#foundation/ui/drag.ts';
import { makeButton, makeDiv, makeSpan, setChildren } from '#foundation/ui/element.ts';
import { openFieldPopover } from '#foundation/ui/field-popover.ts';
import { keepFocus } from '#foundation/ui/focus.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { isTaskHiddenInView } from '#plan/lists/placement.ts';
import { tasksByDay } from '#plan/tasks/task-queries.ts';
import { openScreen } from '#shell/openers.ts';
import { shellToast } from '#shell/toast.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { makeTickMark } from '#tasks/row/task-marks.ts';
import { taskTick } from './item-boxes.ts';

const isUntimedOn = ({ scheduledFor, scheduledStart, status }: Task, day: DayKey) =>
  scheduledFor === day && !scheduledStart && status !== 'released';

/** The tasks of a day that have no time on it, as a place shows them. */
export function untimedTasksOfDay(plan: PlanDocument, day: DayKey, place = 'calendar'): Task[] {
  return (tasksByDay(plan).get(day) ?? []).filter(
    (task) => isUntimedOn(task, day) && !isTaskHiddenInView(plan, task, place),
  );
}

/** How many tasks are still to do, or that all are done. */
export function taskCountText(tasks: readonly Task[]): string {
  const open = tasks.filter(({ status }) => status !== 'done').length;
  return open > 0 ? plural(open, 'task') : `${tasks.length} done`;
}

/** The tasks of a day that have no time, as one chip that opens them. */
export function dayTasksChip(
  store: PlanStore,
  tasks: readonly Task[],
  day: DayKey,
  rerender: () => void,
): HTMLButtonElement {
  const isDone = tasks.every(({ status }) => status === 'done');
  const chip = makeButton(
    isDone ? 'day-tasks-chip is-done' : 'day-tasks-chip',
    (event) => {
      // The cell around it makes something new.
      event.stopPropagation();
      openDayTasksPopup(store, chip, day, rerender);
    },
    makeSpan('day-tasks-box', isDone && makeTickMark()),
    makeSpan('day-tasks-count', taskCountText(tasks)),
  );
  chip.title = `Tasks on ${shortDayLabel(day)}`;
  chip.ariaHasPopup = 'dialog';
  return chip;
}

/** Opens the tasks that a day has without a time: to tick, open or drag them. */
export function openDayTasksPopup(
  store: PlanStore,
  anchor: HTMLElement,
  day: DayKey,
  rerender: () => void,
): void {
  // Those that are there now: what is added meanwhile would move the rows under the pointer.
  const ids = untimedTasksOfDay(store.data, day).map(({ id }) => id);
  const rows = makeDiv('day-tasks-rows');
  const label = `Tasks on ${shortDayLabel(day)}`;
  const build = (close: () => void) => {
    const draw = () => {
      const tasks = ids
        .map((id) => recordById(store.data.tasks, id))
        .filter((task) => task !== undefined && isUntimedOn(task, day));
      if (tasks.length === 0) {
        close();
        return;
      }
      const isDone = (task: Task | undefined) => task?.status === 'done';
      const inOrder = [...tasks.filter((task) => !isDone(task)), ...tasks.filter(isDone)];
      keepFocus(rows, () =>
        setChildren(
          rows,
          inOrder.map((task) => task && row(task)),
        ),
      );
    };
    const redraw = () => {
      rerender();
      draw();
    };
    const row = (task: Task) => {
      const open = () => {
        close();
        openScreen('openTaskWindow', store, task.id, rerender);
      };
      const tick = taskTick({ store, rerender: redraw }, task);
      tick.title = task.status === 'done' ? 'Mark not done' : 'Mark done';
      const element = makeDiv(
        task.status === 'done' ? 'day-tasks-row is-done' : 'day-tasks-row',
        tick,
        makeButton('day-tasks-open', open, makeSpan('day-tasks-title', task.title)),
        makeSpan('day-tasks-list', recordById(store.data.lists, task.listId)?.name),
      );
      const dialog = () => rows.closest('.field-pop');
      element.addEventListener('dragstart', () => {
        // The browser has taken its picture of the row by then.
        setTimeout(() => dialog()?.classList.add('is-lifted'));
      });
      element.addEventListener('dragend', () => {
        close();
        rerender();
      });
      return makeDraggable(element, task.id);
    };
    const add = () => {
      close();
      openScreen('openNew', store, {
        kind: 'task',
        order: ['task'],
        day,
        rerender,
        toast: shellToast(store),
      });
    };
    draw();
    const closeButton = makeButton('icon-btn', close, '×');
    closeButton.ariaLabel = 'Close';
    return [
      makeDiv('day-tasks-head', makeSpan('', shortDayLabel(day)), closeButton),
      rows,
      makeButton('mini-btn', add, '+ Task'),
    ];
  };
  openFieldPopover(anchor, build, label, 'left');
}
