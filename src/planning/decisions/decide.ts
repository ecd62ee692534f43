import type { DayKey } from '#foundation/basic-types.ts';
import { shortDayLabel, todayKey } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import { answerOnce } from '#foundation/ui/pointer-press.ts';
import { playSound } from '#foundation/ui/sounds.ts';
import { showPlainToast, undoToast } from '#foundation/ui/toasts.ts';
import { isAskedThoughPlanned } from '#plan/planning/clean-up.ts';
import { decisionDate } from '#plan/planning/planner-choices.ts';
import type { PlanStore } from '#store/plan-store.ts';
import type { UndoStep } from '#store/undo-steps.ts';
import { changeTask, restInSomeday } from '#tasks/change-task.ts';
import { markTaskDone } from '#tasks/row/tick-animation.ts';
import { laterDecision } from './decision-state.ts';

/** What can be decided about a task with one press. "quiet" lets it rest in Someday. */
export type QuickDecision =
  'done' | 'delete' | 'quiet' | 'today' | 'tomorrow' | 'nextWeek' | 'nextMonth' | 'noDate' | 'date';

function dayText(decision: QuickDecision, day: DayKey | null): string {
  if (!day) return 'Date removed';
  if (decision === 'today') return 'On today';
  return `Moved to ${decision === 'tomorrow' ? 'tomorrow' : shortDayLabel(day)}`;
}

/**
 * Does with a task what was decided, as one step, and says what that was; nothing when there is no such task. For
 * "date", the day comes along, null for none.
 */
function applyTaskDecision(
  store: PlanStore,
  taskId: string,
  decision: QuickDecision,
  date?: DayKey | null,
): string | undefined {
  const task = recordById(store.data.tasks, taskId);
  if (!task) return undefined;
  switch (decision) {
    case 'done':
      if (markTaskDone(store, taskId)) playSound('complete', store.data.settings);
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
      const says = dayText(decision, day);
      store.batch(says, () => {
        store.moveToDay([taskId], day);
        // Whoever has just given it a day need not be asked whether it is still to be done.
        if (isAskedThoughPlanned(task)) store.updateTask(taskId, { keptOn: todayKey() });
      });
      return says;
    }
  }
}

/** What goes along with a decision. */
export interface DecisionFollowers {
  /** Called once it was applied, with the step that takes it back. */
  after?: ((step: UndoStep | undefined) => void) | undefined;
  /** Called once it was taken back. */
  undone?: (() => void) | undefined;
}

/**
 * Does something and says what that was, in a toast that can take it back if it has opened a step of its own; nothing
 * is said when it gives no text.
 */
export function doWithUndo(
  store: PlanStore,
  act: () => string | undefined,
  { after, undone }: DecisionFollowers = {},
): void {
  const before = store.lastUndo;
  const text = act();
  if (!text) return;
  answerOnce();
  const step = store.lastUndo === before ? undefined : store.lastUndo;
  laterDecision.value = undefined;
  after?.(step);
  if (!step) {
    showPlainToast(text);
    return;
  }
  undoToast(store, text, undone);
}

/** Does with a task what was decided, and says so in a toast that can take it back. */
export function decideWithUndo(
  store: PlanStore,
  taskId: string,
  decision: QuickDecision,
  { date, ...followers }: DecisionFollowers & { date?: DayKey | null | undefined } = {},
): void {
  doWithUndo(store, () => applyTaskDecision(store, taskId, decision, date), followers);
}
