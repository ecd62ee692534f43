import type { DayKey } from '#foundation/basic-types.ts';
import { shortDateLabel, shortDayOrYear } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import { drawNow } from '#foundation/ui/redraw.ts';
import { playSound } from '#foundation/ui/sounds.ts';
import { showPlainToast, undoToast } from '#foundation/ui/toasts.ts';
import { decisionDate } from '#plan/tasks/quick-days.ts';
import type { PlanStore } from '#store/plan-store.ts';
import type { UndoStep } from '#store/undo-steps.ts';
import { changeTask, planTask, restInSomeday } from '#tasks/change-task.ts';
import { setTaskDone } from '#tasks/row/tick-press.ts';
import { laterDecision } from './decision-state.ts';

/** The decisions about a task that take one press. "quiet" moves it to Someday. */
export type QuickDecision =
  'done' | 'delete' | 'quiet' | 'today' | 'tomorrow' | 'nextWeek' | 'nextMonth' | 'noDate' | 'date';

function dayText(decision: QuickDecision, day: DayKey | null): string {
  if (!day) return 'Date removed';
  if (decision === 'today') return 'On today';
  return `Moved to ${decision === 'tomorrow' ? 'tomorrow' : shortDayOrYear(day)}`;
}

/**
 * Applies a decision to a task as one undo step, and returns the text for the toast. The result is undefined if the
 * task is gone, or is to be moved and no longer open. For "date", `date` is the new day, or null to remove the date.
 */
export function applyTaskDecision(
  store: PlanStore,
  taskId: string,
  decision: QuickDecision,
  date?: DayKey | null,
): string | undefined {
  const task = recordById(store.data.tasks, taskId);
  if (!task || (task.status !== 'open' && decision !== 'done' && decision !== 'delete')) return undefined;
  switch (decision) {
    case 'done':
      if (setTaskDone(store, taskId)) playSound('complete', store.data.settings);
      return 'Marked done';
    case 'delete':
      store.deleteTask(taskId);
      return 'Deleted';
    case 'quiet':
      changeTask(store, taskId, 'Moved to Someday', restInSomeday);
      return 'Moved to Someday';
    default: {
      const day = decision === 'date' ? date : decisionDate(decision);
      if (day === undefined) return undefined;
      store.moveToDay([taskId], day);
      return dayText(decision, day);
    }
  }
}

/** Called after a decision was applied, with its undo step. */
export type AfterDecision = (step: UndoStep | undefined) => void;

/**
 * Runs an action and shows the returned text in a toast. The toast has an Undo if the action has opened an undo step.
 * If the action returns no text, there is no toast.
 */
export function doWithUndo(store: PlanStore, act: () => string | undefined, after?: AfterDecision): void {
  const before = store.lastUndo;
  const text = act();
  if (!text) {
    // What was pressed is out of date, such as the card of a task that was just ticked.
    drawNow();
    return;
  }
  const step = store.lastUndo === before ? undefined : store.lastUndo;
  laterDecision.value = undefined;
  after?.(step);
  if (!step) {
    showPlainToast(text);
    return;
  }
  undoToast(store, text);
}

/** Plans a task for a day, without a time, and shows a toast with Undo. Does nothing if the task is no longer open. */
export function planForDay(
  store: PlanStore,
  taskId: string,
  day: DayKey,
  says = `Planned for ${shortDateLabel(day)}`,
): void {
  doWithUndo(store, () => {
    if (recordById(store.data.tasks, taskId)?.status !== 'open') return undefined;
    planTask(store, taskId, day, null, says);
    return says;
  });
}

/** Applies a decision to a task, and shows a toast with Undo. */
export function decideWithUndo(
  store: PlanStore,
  taskId: string,
  decision: QuickDecision,
  { date, after }: { date?: DayKey | null | undefined; after?: AfterDecision | undefined } = {},
): void {
  doWithUndo(store, () => applyTaskDecision(store, taskId, decision, date), after);
}
