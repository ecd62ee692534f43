import type { DayKey } from '#foundation/basic-types.ts';
import { daysBetween, todayKey } from '#foundation/dates.ts';
import { groupBy } from '#foundation/grouping.ts';
import { recordById } from '#foundation/records.ts';
import { plural } from '#foundation/text.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { goalOfTask, projectOfTask } from '#plan/goals/pillars.ts';

/** The four quarters of the matrix of urgent against important. */
export const quadrantIds = ['do', 'plan', 'delegate', 'drop'] as const;

/** One quarter of the matrix of urgent against important. */
export type Quadrant = (typeof quadrantIds)[number];

/** The place of a quadrant in the order of attention. */
export function quadrantRank(quadrant: Quadrant): number {
  return quadrantIds.indexOf(quadrant);
}

/** What each quadrant is called. */
export const quadrantLabels: Readonly<Record<Quadrant, string>> = {
  do: 'Do now',
  plan: 'Decide when',
  delegate: 'Get it off you',
  drop: 'Probably drop',
};

/** What each quadrant is for. */
export const quadrantBlurbs: Readonly<Record<Quadrant, string>> = {
  do: 'Due now and it matters. This is the short list.',
  plan: 'Matters, not yet burning. This is where the good work lives — and the drawer that quietly empties itself if you never book any of it.',
  delegate: 'Loud but not yours to care about. Automate it, hand it over, or ask what happens if it is late.',
  drop: 'Neither pressing nor important. Worth being honest about how much of the week lands here.',
};

/** Where a task stands in the matrix, and why. */
export interface QuadrantReading {
  urgent: boolean;
  important: boolean;
  quadrant: Quadrant;
  /** The reason of the importance, then that of the urgency. */
  why: string;
}

/** One axis of the matrix with its reason. */
interface Reading {
  holds: boolean;
  why: string;
}

/** A date at most this many days ahead makes a task urgent. */
const urgentWithinDays = 2;
/** How many days a person's urgency mark counts, including the day on which it was made. */
const urgentMarkDays = 7;

function markedUrgency(task: Task, day: DayKey): Reading | undefined {
  const mark = task.urgentMark;
  if (!mark) return undefined;
  const age = daysBetween(mark.on, day);
  if (!(age >= 0 && age < urgentMarkDays)) return undefined;
  const left = urgentMarkDays - age;
  const said = mark.urgent ? 'you marked it urgent' : 'you marked it not urgent';
  return { holds: mark.urgent, why: `${said} (dates decide again in ${plural(left, 'day')})` };
}

/** The earlier target date of the goal and the project that a task serves. */
function nearestServedTarget(plan: PlanDocument, task: Task): { name: string; date: DayKey } | undefined {
  const goalDate = recordById(plan.goals, goalOfTask(plan, task))?.targetDate;
  const projectDate = projectOfTask(plan, task)?.targetDate;
  if (goalDate && (!projectDate || goalDate <= projectDate)) return { name: 'its goal', date: goalDate };
  return projectDate ? { name: 'its project', date: projectDate } : undefined;
}

function urgencyFromDates(plan: PlanDocument, task: Task, day: DayKey): Reading {
  const due = task.deadline ? { name: 'it', date: task.deadline } : nearestServedTarget(plan, task);
  if (due) {
    const ahead = daysBetween(day, due.date);
    if (ahead < 0) return { holds: true, why: `${due.name} was due ${-ahead} days ago` };
    if (ahead === 0) return { holds: true, why: `${due.name} is due today` };
    if (ahead <= urgentWithinDays) return { holds: true, why: `${due.name} is due in ${ahead} days` };
    if (!task.scheduledFor) return { holds: false, why: `${due.name} is ${ahead} days out` };
  }
  if (!task.scheduledFor) return { holds: false, why: 'no date on it or on what it serves' };
  const ahead = daysBetween(day, task.scheduledFor);
  if (ahead < 0) return { holds: true, why: 'was on a day that has gone' };
  if (ahead === 0) return { holds: true, why: 'today' };
  if (ahead <= urgentWithinDays) return { holds: true, why: `in ${ahead} days` };
  return { holds: false, why: `not for ${ahead} days` };
}

function markedImportance(task: Task): Reading | undefined {
  if (task.important === true) return { holds: true, why: 'you marked it important' };
  if (task.important === false) return { holds: false, why: 'you marked it not important' };
  return undefined;
}

function importanceFromWork(plan: PlanDocument, task: Task): Reading {
  const goalId = goalOfTask(plan, task);
  if (goalId) {
    const dormant = recordById(plan.goals, goalId)?.status === 'dormant';
    return dormant ? { holds: false, why: 'serves a dream' } : { holds: true, why: 'serves a goal' };
  }
  if (task.pillarId) return { holds: false, why: 'upkeep — necessary, not advancing anything' };
  return { holds: false, why: 'not filed under a goal or pillar yet' };
}

/**
 * Where a task stands in the matrix on a day. Both axes are computed from the task's dates and from what it serves, so
 * they are always current. The person's own marks take precedence.
 */
export function classifyTask(plan: PlanDocument, task: Task, day: DayKey = todayKey()): QuadrantReading {
  const urgency = markedUrgency(task, day) ?? urgencyFromDates(plan, task, day);
  const importance = markedImportance(task) ?? importanceFromWork(plan, task);
  const [whenUrgent, whenNot]: [Quadrant, Quadrant] = importance.holds
    ? ['do', 'plan']
    : ['delegate', 'drop'];
  return {
    urgent: urgency.holds,
    important: importance.holds,
    quadrant: urgency.holds ? whenUrgent : whenNot,
    why: `${importance.why} · ${urgency.why}`,
  };
}

/** The quadrant a task stands in on a day. */
export function quadrantOf(plan: PlanDocument, task: Task, day: DayKey = todayKey()): Quadrant {
  return classifyTask(plan, task, day).quadrant;
}

/** All four quadrants with their tasks, in the given order, and the sum of their minutes. */
export function groupByQuadrant(
  plan: PlanDocument,
  tasks: readonly Task[],
  day: DayKey = todayKey(),
): { quadrant: Quadrant; tasks: Task[]; minutes: number }[] {
  const byQuadrant = groupBy(tasks, (task) => quadrantOf(plan, task, day));
  return quadrantIds.map((quadrant) => {
    const held = byQuadrant.get(quadrant) ?? [];
    return { quadrant, tasks: held, minutes: held.reduce((sum, task) => sum + task.estimateMin, 0) };
  });
}
