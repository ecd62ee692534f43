import type { DayKey } from '#foundation/basic-types.ts';
import { weekStart } from '#foundation/dates.ts';
import type { WeekPlan } from '#plan/document/review-types.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** How much time a week has, and whether its plan was settled. */
export const weekPlanOperations = {
  /** The plan of the week that starts on a day. It is made when missing. */
  weekPlan(this: PlanStore, start: DayKey = weekStart()): WeekPlan {
    const { weekPlans } = this.data;
    const known = weekPlans.find((plan) => plan.weekStart === start);
    if (known) return known;
    const plan: WeekPlan = { weekStart: start, capacityHours: 0, note: '', committedAt: null };
    weekPlans.push(plan);
    return plan;
  },

  setCapacity(this: PlanStore, start: DayKey, hours: number): void {
    this.edit(this.weekPlan(start)).capacityHours = Math.max(0, hours);
  },

  commitWeek(this: PlanStore, start: DayKey): void {
    this.edit(this.weekPlan(start)).committedAt = new Date().toISOString();
  },
};
