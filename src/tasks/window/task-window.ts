import { recordById } from '#foundation/records.ts';
import { actionToast, undoToast } from '#foundation/ui/toasts.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { taskParts } from '#tasks/task-parts.ts';
import { offerBegunComment } from './comment-box.ts';
import { threadAccess } from './item-thread.ts';
import { openItemWindow } from './item-window.ts';
import { flushTaskTyping, taskWindowBody } from './task-window-body.ts';

let opened: { taskId: string; close: () => void } | undefined;

/** Closes the open task window. Typed text is saved, and a new task is kept. */
export function closeTaskWindow(): void {
  opened?.close();
}

/** Tells the person that somebody has deleted a task on a shared list while they were working on it here. */
function offerDeletedTask(store: PlanStore, taskId: string): void {
  actionToast('Somebody deleted this task on the shared list.', 'Bring back', () =>
    store.batch('Brought the task back', () => store.returnSharedTask(taskId)),
  );
}

/**
 * Opens the window with all settings of a task. With `isNew`, the task is deleted again unless the person presses Save.
 */
export function openTaskWindow(store: PlanStore, taskId: string, options: { isNew?: boolean } = {}): void {
  if (opened?.taskId === taskId) return;
  closeTaskWindow();
  const current = () => recordById(store.data.tasks, taskId);
  if (!current()) return;
  let { isNew = false } = options;

  const save = () => {
    isNew = false;
    closeTaskWindow();
  };
  const cancel = () => {
    const isDiscarded = isNew && opened?.taskId === taskId;
    closeTaskWindow();
    if (!isDiscarded || !current()) return;
    store.discard(() => store.deleteTask(taskId));
    undoToast(store, 'Discarded');
  };

  const wasDeleted = store.isDeletedOnShare(taskId);
  const { element, close } = openItemWindow({
    label: () => current()?.title ?? '',
    draw: () => {
      const task = current();
      return (
        task &&
        taskWindowBody(store, task, {
          layout: 'wide',
          close: cancel,
          save,
          isNew,
          leave: closeTaskWindow,
        })
      );
    },
    flush: (window) => flushTaskTyping(store, taskId, window),
    cancel,
    onClose: () => {
      opened = undefined;
      const isDeleted = store.isDeletedOnShare(taskId);
      if (isDeleted && !wasDeleted) offerDeletedTask(store, taskId);
      if (!isDeleted && !isNew && current()) offerBegunComment(threadAccess(store, 'task', taskId));
    },
    home: `[data-task="${CSS.escape(taskId)}"] .title`,
  });
  opened = { taskId, close };
  taskParts.acceptFiles?.([element], store, { kind: 'task', id: taskId });
}
