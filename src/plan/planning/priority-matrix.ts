import type { DayKey } from '#foundation/basic-types.ts';
import { addDays } from '#foundation/dates.ts';
import { derived } from '#plan/document/derived.ts';
import { goalCategory, isSomedayGoal } from '#plan/goals/goal-categories.ts';
import { goalOpenTasks } from '#plan/goals/goal-queries.ts';
import { pillarHue } from '#plan/goals/pillar-colours.ts';
import { pillarById } from '#plan/goals/pillars.ts';
import { impactOf } from '#plan/tasks/impact.ts';
import { openTasks } from '#plan/tasks/task-queries.ts';

/** How soon something is: the columns of both charts. */
export const matrixColumns = ['No date', 'Later', 'Soon', 'Now'] as const;
/** The rows of the chart of goals, the lowest first. */
export const matrixStages = ['Dream', 'Goal'] as const;
/** The rows of the chart of tasks, the lowest first. */
export const matrixImpacts = ['Not set', 'Low', 'Medium', 'High'] as const;

/** A goal or a task in its chart. */
export interface MatrixDot {
  readonly id: string;
  readonly title: string;
  /** The text that describes it. */
  readonly says: string;
  /** Its column, and its row counted from the lowest one. */
  readonly column: number;
  readonly row: number;
  /** The radius at which it is drawn if there is enough room. More work makes it larger. */
  readonly size: number;
  /** The hue of its pillar; tasks have none here. */
  readonly hue?: number;
}

const soonDays = 14;
const sizesByLength = [
  [15, 4],
  [60, 6],
  [240, 9],
] as const;
const longestSize = 12;

function columnOf(date: DayKey | null | undefined, today: DayKey): number {
  if (!date) return 0;
  if (date <= today) return 3;
  return date <= addDays(today, soonDays) ? 2 : 1;
}

/** The goals and dreams by their target date. */
export const matrixGoalDots = derived((plan, today: DayKey): readonly MatrixDot[] =>
  plan.goals
    .filter((goal) => goalCategory(goal) === 'goal' || isSomedayGoal(goal))
    .map((goal) => {
      const title = goal.outcome || goal.title;
      const open = goalOpenTasks(plan, goal).length;
      return {
        id: goal.id,
        title,
        says: `${title} — ${open} open`,
        column: columnOf(goal.targetDate, today),
        row: isSomedayGoal(goal) ? 0 : 1,
        size: 6 + Math.min(10, 1.5 * open),
        hue: pillarHue(plan, pillarById(plan, goal.pillarId)),
      };
    }),
);

/** The open tasks by their deadline and their impact. */
export const matrixTaskDots = derived((plan, today: DayKey): readonly MatrixDot[] =>
  openTasks(plan).map((task) => {
    const { id, title, estimateMin: minutes } = task;
    return {
      id,
      title,
      says: minutes ? `${title} — ${minutes} min` : title,
      column: columnOf(task.deadline, today),
      row: 1 + ['low', 'medium', 'high'].indexOf(impactOf(task)),
      size: sizesByLength.find(([most]) => (minutes || 0) <= most)?.[1] ?? longestSize,
    };
  }),
);
