import { recordById } from '#foundation/records.ts';
import type { GoalMilestone } from '#plan/document/goal-types.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** The steps on the way to a goal. */
export const milestoneOperations = {
  /** Gives a goal its own milestones, or with null the ones derived from its measure. */
  setGoalMilestones(
    this: PlanStore,
    id: string,
    milestones: readonly GoalMilestone[] | null,
    label = 'Changed the milestones',
  ): void {
    if (!recordById(this.data.goals, id)) return;
    this.checkpoint(label);
    this.updateGoal(id, { milestones: milestones?.map((milestone) => ({ ...milestone })) });
  },
};
