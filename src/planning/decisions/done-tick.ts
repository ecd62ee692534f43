import { buildElement } from '#foundation/ui/element.ts';
import { undoToast } from '#foundation/ui/toasts.ts';
import type { Task } from '#plan/document/task-types.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { tickRow } from '#tasks/row/tick-animation.ts';
import { makeTickMark } from '#tasks/row/tick-marks.ts';
import { decideWithUndo } from './decide.ts';

type Ticked = Pick<Task, 'id' | 'title'>;

function tick(title: string, label: string, onClick: () => void): HTMLElement {
  return buildElement(
    'button',
    { class: 'tick', type: 'button', title, 'aria-label': label, onClick },
    makeTickMark(),
  );
}

/** The tick that marks a task done, with a toast that has Undo. */
export function doneTick(store: PlanStore, { id, title }: Ticked): HTMLElement {
  const button = tick('Mark done', `Mark ${title} done`, () => {
    const row = button.closest<HTMLElement>('[data-record]') ?? button;
    tickRow(row, false, () => decideWithUndo(store, id, 'done'));
  });
  return button;
}

/** The tick that reopens a done task, with a toast that has Undo. */
export function reopenTick(store: PlanStore, { id, title }: Ticked): HTMLElement {
  return tick('Mark not done', `Reopen ${title}`, () => {
    store.toggleTaskDone(id);
    undoToast(store, 'Marked not done');
  });
}
