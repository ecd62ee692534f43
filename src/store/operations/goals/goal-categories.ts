import { todayKey } from '#foundation/dates.ts';
import { categoryStatus, type GoalCategory, goalCategory } from '#plan/goals/goal-categories.ts';
import type { PlanStore } from '#store/plan-store.ts';

const moveLabels: Readonly<Record<GoalCategory, string>> = {
  goal: 'Made it an active goal',
  dream: 'Made it a someday goal',
  achieved: 'Marked the goal achieved',
};

/** Moving goals between active, someday and achieved. */
export const goalCategoryOperations = {
  /** Puts a goal into a category, before another goal there or at the end. */
  moveGoal(this: PlanStore, id: string, category: GoalCategory, beforeId?: string | null): void {
    const goal = this.edit('goals', id);
    if (!goal) return;
    const stays = goalCategory(goal) === category;
    this.batch(stays ? 'Moved the goal' : moveLabels[category], () => {
      if (!stays) {
        const achieved = category === 'achieved' && !goal.achievedAt && { achievedAt: todayKey() };
        this.updateGoal(id, { ...categoryStatus(category), ...achieved });
      }
      const shelf = this.data.goals
        .filter((other) => other !== goal && goalCategory(other) === category)
        .sort((a, b) => a.order - b.order);
      const position = shelf.findIndex((other) => other.id === beforeId);
      shelf.splice(position < 0 ? shelf.length : position, 0, goal);
      shelf.forEach((each, order) => {
        if (each.order !== order) this.updateGoal(each.id, { order });
      });
    });
  },
};
