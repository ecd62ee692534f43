import { recordById } from '#foundation/records.ts';
import { actionToast, undoToast } from '#foundation/ui/toasts.ts';
import { onLeavePage } from '#shell/shell-state.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { taskParts } from '#tasks/task-parts.ts';
import { offerBegunComment } from './comment-box.ts';
import { threadAccess } from './item-thread.ts';
import { type ItemWindow, openItemWindow } from './item-window.ts';
import { flushTaskTyping, taskWindowBody } from './task-window-body.ts';

let openWindow: { taskId: string; close: () => void } | undefined;

/** Closes the open task window. Typed text is saved, and a new task is kept. */
export function closeTaskWindow(): void {
  const closing = openWindow;
  openWindow = undefined;
  closing?.close();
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
  if (openWindow?.taskId === taskId) return;
  closeTaskWindow();
  const current = () => recordById(store.data.tasks, taskId);
  if (!current()) return;
  let { isNew = false } = options;

  const isOpen = () => openWindow === opened;
  const close = () => {
    if (isOpen()) closeTaskWindow();
  };
  const save = () => {
    isNew = false;
    close();
    if (!store.isDeletedOnShare(taskId)) offerBegunComment(threadAccess(store, 'task', taskId));
  };
  const cancel = () => {
    if (!isNew || !isOpen()) {
      close();
      return;
    }
    closeTaskWindow();
    store.discard(() => store.deleteTask(taskId));
    undoToast(store, 'Discarded');
  };

  let window: ItemWindow | undefined;
  const wasDeleted = store.isDeletedOnShare(taskId);
  const opened = {
    taskId,
    close() {
      window?.close();
      if (!wasDeleted && store.isDeletedOnShare(taskId)) offerDeletedTask(store, taskId);
    },
  };
  openWindow = opened;
  window = openItemWindow({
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
    flush: () => {
      if (window) flushTaskTyping(store, taskId, window.element);
    },
    cancel,
    onGone: close,
    home: `[data-task="${CSS.escape(taskId)}"] .title`,
  });
  taskParts.acceptFiles?.([window.element], store, { kind: 'task', id: taskId });
}

onLeavePage(closeTaskWindow);
