import { makeButton } from '#foundation/ui/element.ts';
import { undoToast } from '#foundation/ui/toasts.ts';
import type { Task } from '#plan/document/task-types.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { makeTickMark } from '#tasks/row/tick-marks.ts';
import { setTaskDone, tickPress } from '#tasks/row/tick-press.ts';
import { decideWithUndo } from './decide.ts';

/**
 * The tick of an open or done task in the planner. It marks the task done or not done, and shows a toast with Undo.
 */
export function doneTick(store: PlanStore, { id, title, status }: Task): HTMLElement {
  const isDone = status === 'done';
  const row = () => button.closest<HTMLElement>('[data-record]') ?? button;
  const name = (isDone: boolean) => {
    button.title = isDone ? 'Mark not done' : 'Mark done';
    button.ariaLabel = isDone ? `Reopen ${title}` : `Mark ${title} done`;
  };
  const show = (isDone: boolean) => {
    row().classList.toggle('is-ticked', isDone);
    name(isDone);
  };
  const change = (isDone: boolean) => {
    if (isDone) decideWithUndo(store, id, 'done');
    else if (setTaskDone(store, id, false)) undoToast(store, 'Marked not done');
  };
  const button = makeButton('tick', tickPress({ row, isDone, show, change }), makeTickMark());
  name(isDone);
  return button;
}
