import { recordById } from '#foundation/records.ts';
import { undoToast } from '#foundation/ui/toasts.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { offerBegunComment } from '#tasks/window/comment-box.ts';
import { threadAccess } from '#tasks/window/item-thread.ts';
import { type ItemWindow, openItemWindow } from '#tasks/window/item-window.ts';
import { flushHabitTyping, habitWindowContent } from './habit-window-content.ts';

let opened: ItemWindow | undefined;

/** Closes the open habit window. Typed text is saved, and a new habit is kept. */
export function closeHabitWindow(): void {
  opened?.close();
}

/**
 * Opens the window with all settings of a habit. With `isNew`, the habit is deleted again unless the person presses
 * Save.
 */
export function openHabitWindow(
  store: PlanStore,
  habitId: string,
  { isNew = false }: { isNew?: boolean } = {},
): void {
  closeHabitWindow();
  const current = () => recordById(store.data.habits, habitId);
  if (!current()) return;

  const cancel = () => {
    closeHabitWindow();
    if (!isNew || !current()) return;
    store.discard(() => store.deleteHabit(habitId));
    undoToast(store, 'Discarded');
  };
  const save = () => {
    closeHabitWindow();
    offerBegunComment(threadAccess(store, 'habit', habitId));
  };
  const remove = () => {
    closeHabitWindow();
    store.deleteHabit(habitId);
    undoToast(store, 'Deleted');
  };
  opened = openItemWindow({
    label: () => current()?.label ?? '',
    draw: () => {
      const habit = current();
      return habit && habitWindowContent(store, habit, { cancel, save, remove, isNew });
    },
    flush: (window) => flushHabitTyping(store, habitId, window),
    cancel,
    onClose: () => {
      opened = undefined;
    },
    home: `[data-habit="${CSS.escape(habitId)}"] button`,
  });
}
