import { todayKey } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import { playSound } from '#foundation/ui/sounds.ts';
import { undoToast } from '#foundation/ui/toasts.ts';
import { goalCategory } from '#plan/goals/goal-categories.ts';
import type { PlanStore } from '#store/plan-store.ts';

/**
 * Runs a change to the progress of a goal as one undo step. If the goal is achieved by it, the day is stored and the
 * person gets a toast.
 */
export function noteProgress(store: PlanStore, goalId: string, says: string, change: () => void): void {
  const isAchieved = () => {
    const goal = recordById(store.data.goals, goalId);
    return goal && goalCategory(goal) === 'achieved' ? goal : undefined;
  };
  const wasAchieved = isAchieved() !== undefined;
  store.batch(says, () => {
    change();
    const goal = isAchieved();
    if (goal && !wasAchieved && !goal.achievedAt) store.updateGoal(goalId, { achievedAt: todayKey() });
  });
  const reached = isAchieved();
  if (!reached || wasAchieved) return;
  playSound('complete', store.data.settings);
  undoToast(store, `🎉 You reached “${reached.title}”`);
}
