import { todayKey } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import type { Goal, GoalMeasure } from '#plan/document/goal-types.ts';
import { measureReached, reopenAfterSlip } from '#plan/goals/goal-measures.ts';
import { logMeasure } from '#plan/goals/measure-log.ts';
import type { PlanStore } from '#store/plan-store.ts';

function newMeasure(kind: GoalMeasure['kind'], question: string): GoalMeasure {
  switch (kind) {
    case 'binary':
      return { kind, done: false };
    case 'quantity':
      return { kind, unit: '', start: 0, current: 0, target: 0, milestoneStep: null, mode: 'level' };
    case 'state':
      return { kind, question, start: 3, current: 3, target: 5 };
    case 'criteria':
      return { kind, question, criteria: [], feltMet: null, lastAskedAt: null };
  }
}

/** Makes an active goal an achieved one when its measure is complete. */
function achieveWhenReached(goal: Goal): void {
  if (goal.status === 'active' && measureReached(goal.measure)) goal.status = 'achieved';
}

/** Measuring the progress of goals. */
export const measureOperations = {
  /** Sets how far a goal has come. A goal that is either done or not takes a boolean. */
  setGoalCurrent(this: PlanStore, id: string, value: number | boolean): void {
    const goal = this.edit('goals', id);
    if (!goal || goal.measure.kind === 'criteria') return;
    const { measure } = goal;
    const before = { ...measure };
    if (measure.kind === 'binary') measure.done = Boolean(value);
    else measure.current = Number(value);
    if (!reopenAfterSlip(goal, before)) achieveWhenReached(goal);
    logMeasure(goal, before);
  },

  /** Measures a goal in another way, from the beginning. The log stays. */
  setMeasureKind(this: PlanStore, id: string, kind: GoalMeasure['kind']): void {
    const goal = this.edit('goals', id);
    if (!goal || goal.measure.kind === kind) return;
    this.checkpoint('Changed how a goal is measured');
    goal.measure = newMeasure(kind, goal.title);
    if (goal.status === 'achieved' && !measureReached(goal.measure)) {
      goal.status = 'active';
      goal.achievedAt = null;
    }
  },

  /** Adds to the number by which a goal is measured. */
  addToMeasure(this: PlanStore, id: string, amount: number): void {
    const goal = this.edit('goals', id);
    if (goal?.measure.kind !== 'quantity' || !Number.isFinite(amount) || amount === 0) return;
    this.updateGoal(id, { measure: { ...goal.measure, current: goal.measure.current + amount } });
    achieveWhenReached(goal);
  },

  /** Ticks one of a goal's criteria, or removes the tick, whichever `met` says. */
  toggleCriterion(this: PlanStore, id: string, criterionId: string, met?: boolean): void {
    const measure = this.edit('goals', id)?.measure;
    const criterion = measure?.kind === 'criteria' && recordById(measure.criteria, criterionId);
    if (!criterion) return;
    criterion.met = met ?? !criterion.met;
  },

  /** Keeps the person's answer to whether a goal feels reached. */
  setFeltMet(this: PlanStore, id: string, feltMet: boolean | null): void {
    const goal = this.edit('goals', id);
    if (goal?.measure.kind !== 'criteria') return;
    const before = { ...goal.measure };
    Object.assign(goal.measure, { feltMet, lastAskedAt: todayKey() });
    if (!reopenAfterSlip(goal, before)) achieveWhenReached(goal);
  },
};
