import { actionToast, showPlainToast } from '#foundation/ui/toasts.ts';
import type { PlanStore } from '#store/plan-store.ts';
import type { ToastHook } from './hooks.ts';

const plainToastMs = 5_200;

/**
 * Returns the function with which screens show toasts. If the action of a toast calls `undo`, it undoes the step that
 * was the latest one when the toast appeared, whatever was done since.
 */
export function shellToast(store: Pick<PlanStore, 'lastUndo' | 'aimUndo'>): ToastHook {
  return (text, label, action, isUseful) => {
    if (!label || !action) {
      showPlainToast(text, plainToastMs);
      return;
    }
    const step = store.lastUndo;
    actionToast(text, label, () => store.aimUndo(step, action), isUseful);
  };
}
