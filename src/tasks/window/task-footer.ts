import { makeButton, makeDiv } from '#foundation/ui/element.ts';
import { buildIcon, iconPaths } from '#foundation/ui/icons.ts';
import type { Task } from '#plan/document/task-types.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { deleteTaskFlow } from '#tasks/delete-task.ts';
import { setTaskDone } from '#tasks/row/tick-press.ts';

/** Functions that the buttons at the bottom of a task's window call. */
export interface TaskFooterHooks {
  /** Saves text that is still being typed. */
  flush: () => void;
  /** The task was deleted. */
  deleted: () => void;
  /** The task was marked done, or not done. */
  toggled: (isDone: boolean) => void;
  /** A released task was reopened. */
  broughtBack: () => void;
  /** The person pressed Save. */
  close: () => void;
  /** Whether the task was created for this window. Then there is no button that deletes it. */
  isNew?: boolean | undefined;
}

/** The buttons at the bottom of a task's window. */
export function taskWindowFooter(store: PlanStore, task: Task, hooks: TaskFooterHooks): HTMLDivElement {
  const { flush, deleted, toggled, broughtBack, close, isNew } = hooks;
  const isDone = task.status === 'done';
  const isSetAside = task.status === 'released';
  const afterFlush = (run: () => void) => () => {
    flush();
    run();
  };
  const keepsFocus = (button: HTMLButtonElement) => {
    button.addEventListener('mousedown', (event) => event.preventDefault());
    return button;
  };
  const deleteTask = () =>
    deleteTaskFlow(store, task.id, (isDeleted) => {
      if (!isDeleted) return;
      deleted();
    });
  const toggle = () => {
    if (setTaskDone(store, task.id, !isDone)) toggled(!isDone);
  };
  // On a shared list, somebody else may have deleted the task, which releases it for this person.
  const bringBack = () => {
    store.batch('Brought the task back', () => store.restoreTask(task.id));
    broughtBack();
  };
  return makeDiv(
    'tw-foot',
    !isNew && makeButton('mini-btn tw-delete', afterFlush(deleteTask), 'Delete'),
    keepsFocus(
      isSetAside
        ? makeButton('mini-btn', afterFlush(bringBack), 'Bring back')
        : makeButton(
            'mini-btn',
            afterFlush(toggle),
            !isDone && buildIcon(iconPaths.check, 14),
            isDone ? 'Mark not done' : 'Mark done',
          ),
    ),
    keepsFocus(makeButton('mini-btn is-main tw-save', afterFlush(close), 'Save')),
  );
}
