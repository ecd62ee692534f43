import { buildElement } from '#foundation/ui/element.ts';
import { undoToast } from '#foundation/ui/toasts.ts';
import type { Task } from '#plan/document/task-types.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { leaveByTick } from '#tasks/row/tick-animation.ts';
import { makeTickMark } from '#tasks/row/tick-marks.ts';
import { decideWithUndo } from './decide.ts';

type Ticked = Pick<Task, 'id' | 'title'>;

function tick(title: string, label: string, change: () => void): HTMLElement {
  const onClick = () => {
    leaveByTick(button);
    change();
  };
  const button = buildElement(
    'button',
    { class: 'tick', type: 'button', title, 'aria-label': label, onClick },
    makeTickMark(),
  );
  return button;
}

/** The tick that marks a task done, with a toast that has Undo. */
export function doneTick(store: PlanStore, { id, title }: Ticked): HTMLElement {
  return tick('Mark done', `Mark ${title} done`, () => decideWithUndo(store, id, 'done'));
}

/** The tick that reopens a done task, with a toast that has Undo. */
export function reopenTick(store: PlanStore, { id, title }: Ticked): HTMLElement {
  return tick('Mark not done', `Reopen ${title}`, () => {
    store.toggleTaskDone(id);
    undoToast(store, 'Marked not done');
  });
}
