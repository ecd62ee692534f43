import { monthDayOrYear } from '#foundation/dates.ts';
import { withUnit } from '#foundation/text.ts';
import type { CriteriaMeasure, Goal, QuantityMeasure, StateMeasure } from '#plan/document/goal-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { isActiveGoal } from '#plan/goals/goal-categories.ts';
import { goalMeasureProgress, isPast, measureReached } from '#plan/goals/goal-measures.ts';
import { goalTasks } from '#plan/goals/goal-queries.ts';
import { measureMilestones, oneDecimal } from '#plan/goals/milestones.ts';

/** A camp on the way up. */
export interface ClimbCamp {
  /** Its place on the way, from 0 to 1. */
  s: number;
  label: string;
  reached: boolean;
}

/** A goal in the form of a climb up a mountain. */
export interface ClimbModel {
  /** How far up the climber is, 0 to 1. */
  s: number;
  camps: ClimbCamp[];
  /** The text at the foot of the mountain. */
  base: string;
  /** The text at the summit. */
  summit: string;
  /** How far the goal has come, in words. */
  status: string;
  done: boolean;
}

const quarters = [0.25, 0.5, 0.75];
const mostCamps = 9;

const byDate = ({ targetDate }: Goal) => (targetDate ? ` · by ${monthDayOrYear(targetDate)}` : '');

/** The active goals, in order. A mountain can show any one of them. */
export function activeGoalsByOrder(plan: PlanDocument): Goal[] {
  return plan.goals.filter(isActiveGoal).sort((a, b) => a.order - b.order);
}

function valueText(measure: QuantityMeasure | StateMeasure, value: number): string {
  const unit = measure.kind === 'state' ? '/ 5' : measure.unit;
  return withUnit(oneDecimal(value), unit);
}

function campsOfNumber(goal: Goal, measure: QuantityMeasure | StateMeasure, fraction: number): ClimbCamp[] {
  const { start, target, current } = measure;
  const way = target - start;
  if (measure.kind === 'quantity' && measure.milestoneStep) {
    return measureMilestones(goal)
      .map(({ value, label, reached }) => ({ s: (value - start) / (way || 1), label, reached }))
      .filter(({ s }) => s > 0.001 && s < 0.97)
      .slice(0, mostCamps);
  }
  const steps = Math.abs(way);
  if (measure.kind === 'state' && steps > 1) {
    return Array.from({ length: Math.ceil(steps) - 1 }, (_, index) => {
      const rating = start + Math.sign(way) * (index + 1);
      return {
        s: (index + 1) / steps,
        label: valueText(measure, rating),
        reached: isPast(current, rating, measure),
      };
    });
  }
  return quarters.map((s) => ({ s, label: valueText(measure, start + way * s), reached: fraction >= s }));
}

function climbOfNumber(goal: Goal, measure: QuantityMeasure | StateMeasure): ClimbModel {
  const { pct = 0, reached = false } = goalMeasureProgress(goal) ?? {};
  return {
    s: pct,
    camps: campsOfNumber(goal, measure, pct),
    base: valueText(measure, measure.start),
    summit: valueText(measure, measure.target) + byDate(goal),
    status: `${valueText(measure, measure.current)} · ${Math.round(pct * 100)}%`,
    done: reached,
  };
}

function climbOfCriteria(goal: Goal, measure: CriteriaMeasure): ClimbModel {
  const { criteria, question } = measure;
  const met = criteria.filter((criterion) => criterion.met).length;
  const done = measureReached(measure);
  const stretches = criteria.length + 1;
  return {
    s: done ? 1 : met / stretches,
    camps: criteria.map(({ text, met: reached }, index) => ({
      s: (index + 1) / stretches,
      label: text,
      reached,
    })),
    base: 'Start',
    summit: (question || 'Summit') + byDate(goal),
    status: `${met} of ${criteria.length} milestones`,
    done,
  };
}

function climbOfTasks(plan: PlanDocument, goal: Goal): ClimbModel {
  const tasks = goalTasks(plan, goal).filter(({ status }) => status !== 'released');
  const finished = tasks.filter(({ status }) => status === 'done').length;
  const done = measureReached(goal.measure);
  // The last stretch is climbed only when the person calls the goal reached.
  const s = done ? 1 : Math.min(0.9, finished / (tasks.length || 1));
  return {
    s,
    camps: quarters.map((at) => ({ s: at, label: `${at * 100}%`, reached: s >= at })),
    base: 'Start',
    summit: `Done${byDate(goal)}`,
    status: tasks.length ? `${finished} of ${tasks.length} tasks` : 'No tasks yet',
    done,
  };
}

/** A goal as a climb: from where it started, past its milestones, to its target. */
export function climbModel(plan: PlanDocument, goal: Goal): ClimbModel {
  const { measure } = goal;
  if (measure.kind === 'quantity' || measure.kind === 'state') return climbOfNumber(goal, measure);
  if (measure.kind === 'criteria' && measure.criteria.length) return climbOfCriteria(goal, measure);
  return climbOfTasks(plan, goal);
}
