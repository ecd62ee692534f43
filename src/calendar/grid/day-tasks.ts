import './day-tasks.css';
import type { DayKey } from '#foundation/basic-types.ts';
import { shortDayLabel } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import { makeDraggable } from '#foundation/ui/drag.ts';
import { makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { openFieldPopover } from '#foundation/ui/field-popover.ts';
import { followedDiv, memo } from '#foundation/ui/parts.ts';
import type { Task } from '#plan/document/task-types.ts';
import { openScreen } from '#shell/openers.ts';
import { shellToast } from '#shell/toast.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { makeTickMark } from '#tasks/row/tick-marks.ts';
import { taskTick } from './item-boxes.ts';
import { isUntimedOn, taskCountText, untimedTasksOfDay } from './untimed-tasks.ts';

/** A chip for the untimed tasks of a day. Pressing it opens them. */
export function dayTasksChip(store: PlanStore, tasks: readonly Task[], day: DayKey): HTMLButtonElement {
  const isDone = tasks.every(({ status }) => status === 'done');
  const chip = makeButton(
    isDone ? 'day-tasks-chip is-done' : 'day-tasks-chip',
    (event) => {
      // Otherwise the cell around the chip would create a new item.
      event.stopPropagation();
      openDayTasksPopup(store, chip, day);
    },
    makeSpan('day-tasks-box', isDone && makeTickMark()),
    makeSpan('day-tasks-count', taskCountText(tasks)),
  );
  chip.title = `Tasks on ${shortDayLabel(day)}`;
  chip.ariaHasPopup = 'dialog';
  return chip;
}

/** What can be done with a task in this list. */
interface DayTaskActions {
  open: () => void;
  /** Called when the task is dragged out of the list. `dropped` is called at the end of the drag. */
  lifted: (row: HTMLElement) => void;
  dropped: () => void;
}

function drawDayTask(store: PlanStore, task: Task, actions: DayTaskActions): HTMLElement {
  const isDone = task.status === 'done';
  const tick = taskTick({ store }, task);
  tick.title = isDone ? 'Mark not done' : 'Mark done';
  const row = makeDiv(
    isDone ? 'day-tasks-row is-done' : 'day-tasks-row',
    tick,
    makeButton('day-tasks-open', actions.open, makeSpan('day-tasks-title one-line', task.title)),
    makeSpan('day-tasks-list one-line', recordById(store.data.lists, task.listId)?.name),
  );
  // Delayed, so that the browser can take its picture of the row first.
  row.addEventListener('dragstart', () => setTimeout(() => actions.lifted(row)));
  row.addEventListener('dragend', actions.dropped);
  return makeDraggable(row, task.id);
}

const dayTaskRow = memo((_store, task) => task.id, drawDayTask);

/** Opens the untimed tasks of a day, for completing, opening or dragging them. */
export function openDayTasksPopup(store: PlanStore, anchor: HTMLElement, day: DayKey): void {
  // Only the tasks that are there now, in this order: otherwise the rows would move under the pointer.
  const ids = untimedTasksOfDay(store.data, day)
    .toSorted((a, b) => Number(a.status === 'done') - Number(b.status === 'done'))
    .map(({ id }) => id);
  let close = () => {};
  let isLifted = false;

  const rowOf = (task: Task) =>
    dayTaskRow(store, task, {
      open: () => {
        close();
        openScreen('openTaskWindow', store, task.id);
      },
      lifted: (row) => {
        isLifted = true;
        row.closest('.field-pop')?.classList.add('is-lifted');
      },
      dropped: () => close(),
    });
  const draw = () => {
    const tasks = ids.flatMap((id) => {
      const task = recordById(store.data.tasks, id);
      return task && isUntimedOn(task, day) ? task : [];
    });
    // After a drop, the plan has changed and the dragged row may be gone. A removed row gets no `dragend` event, so the
    // popover is closed here.
    if (tasks.length === 0 || isLifted) close();
    return tasks.map(rowOf);
  };
  const add = () => {
    close();
    const toast = shellToast(store);
    openScreen('openNew', store, { kind: 'task', order: ['task'], day, toast });
  };

  const build = (closePopup: () => void) => {
    close = closePopup;
    const closeButton = makeButton('icon-btn', close, '×');
    closeButton.ariaLabel = 'Close';
    return [
      makeDiv('day-tasks-head', makeSpan('', shortDayLabel(day)), closeButton),
      followedDiv('day-tasks-rows', draw),
      makeButton('mini-btn', add, '+ Task'),
    ];
  };
  openFieldPopover(anchor, build, `Tasks on ${shortDayLabel(day)}`, 'left');
}
