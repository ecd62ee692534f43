import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, monthEnd, monthStart, shortDateLabel } from '#foundation/dates.ts';
import { plural } from '#foundation/text.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { activeGoals } from '#plan/goals/goal-categories.ts';
import { goalDatesInRange } from '#plan/goals/milestones.ts';
import { userPillars } from '#plan/goals/pillars.ts';
import { boardGoals, boardVisions } from '#plan/goals/vision-board.ts';
import { isHabitPlannable } from '#plan/habits/habit-day-plan.ts';
import { isHabitPaused } from '#plan/habits/habit-rules.ts';
import { habitsOnPages } from '#plan/habits/habits-on-pages.ts';
import { habitInSpace } from '#plan/lists/spaces.ts';
import { openTasks, overdueCount, tasksOfDay, tasksOfWeek } from '#plan/tasks/task-queries.ts';
import { isDayPlanned, isEvening, isMonthPlanned, isWeekPlanned, weekToPlan } from './planned-periods.ts';

/** A fact about something that has to be planned. */
export interface HomeFact {
  readonly text: string;
  /** Whether this should not stay as it is. */
  readonly late: boolean;
}

/** A day, week or month to plan, and its state. */
export interface ShortTermRow {
  readonly tab: 'today' | 'tomorrow' | 'week' | 'month';
  readonly title: string;
  readonly planned: boolean;
  readonly facts: readonly HomeFact[];
  /** The text on its button. */
  readonly action: string;
  /** Whether it is the next one to plan. */
  readonly hot: boolean;
}

/** A long-term part of the plan, and how many things are in it. */
export interface LongTermRow {
  readonly page: 'goals' | 'pillars' | 'vision';
  readonly title: string;
  readonly count: string;
}

/** The state of the plan, in the short and in the long term. */
export interface HomeSummary {
  readonly short: readonly ShortTermRow[];
  readonly long: readonly LongTermRow[];
}

type StretchOfTime = Omit<ShortTermRow, 'hot'>;

const fact = (text: string): HomeFact => ({ text, late: false });
const overdueFact = (count: number): HomeFact[] =>
  count > 0 ? [{ text: `${count} overdue`, late: true }] : [];

function dayRow(plan: PlanDocument, today: DayKey, minute: number): StretchOfTime {
  const isForTomorrow = isEvening(minute) || isDayPlanned(plan, today);
  const day = isForTomorrow ? addDays(today, 1) : today;
  const open = tasksOfDay(plan, day).filter(({ status }) => status === 'open').length;
  const habits = habitsOnPages(plan).filter(
    (habit) => habitInSpace(plan, habit) && !isHabitPaused(habit, day) && isHabitPlannable(plan, habit, day),
  ).length;
  return {
    tab: isForTomorrow ? 'tomorrow' : 'today',
    title: isForTomorrow ? 'Tomorrow' : 'Today',
    planned: isDayPlanned(plan, day),
    facts: [
      fact(plural(open, 'task')),
      ...overdueFact(isForTomorrow ? 0 : overdueCount(plan, today)),
      ...(habits > 0 ? [fact(plural(habits, 'habit'))] : []),
    ],
    action: isForTomorrow ? 'Plan tomorrow' : 'Plan today',
  };
}

function weekRow(plan: PlanDocument, today: DayKey): StretchOfTime {
  const start = weekToPlan(today);
  const hasBegun = start <= today;
  const ahead = tasksOfWeek(plan, start).filter(
    ({ status, scheduledFor }) => status === 'open' && (!scheduledFor || scheduledFor >= today),
  );
  const left = openTasks(plan, 'week').filter(
    ({ reviewOff, scheduledFor }) =>
      !reviewOff && !!scheduledFor && scheduledFor >= start && scheduledFor < today,
  );
  return {
    tab: 'week',
    title: hasBegun ? 'This week' : 'Next week',
    planned: isWeekPlanned(plan, start),
    facts: [fact(plural(ahead.length, 'task')), ...overdueFact(left.length)],
    action: 'Plan the week',
  };
}

function monthRow(plan: PlanDocument, today: DayKey): StretchOfTime {
  const milestones = goalDatesInRange(activeGoals(plan), monthStart(today), monthEnd(today)).filter(
    ({ kind, reached }) => kind === 'milestone' && !reached,
  );
  const next = milestones.find(({ day }) => day >= today);
  return {
    tab: 'month',
    title: 'This month',
    planned: isMonthPlanned(plan, today),
    facts: [
      fact(milestones.length > 0 ? plural(milestones.length, 'milestone') : 'No milestones'),
      ...(next ? [fact(`${next.title} by ${shortDateLabel(next.day)}`)] : []),
    ],
    action: 'Plan the month',
  };
}

/** How many pictures the Vision board shows: visions, and goals of the stages that are shown there. */
const visionCount = (plan: PlanDocument): number => boardVisions(plan).length + boardGoals(plan).length;

/** The state of the plan at a minute of a day. */
export function homeSummary(plan: PlanDocument, today: DayKey, minute: number): HomeSummary {
  const stretches = [dayRow(plan, today, minute), weekRow(plan, today), monthRow(plan, today)];
  const next = stretches.find(({ planned }) => !planned);
  const pillars = userPillars(plan).filter(({ archivedAt }) => !archivedAt).length;
  return {
    short: stretches.map((stretch) => ({ ...stretch, hot: stretch === next })),
    long: [
      { page: 'goals', title: 'Goals', count: `${activeGoals(plan).length} active` },
      { page: 'pillars', title: 'Pillars', count: plural(pillars, 'pillar') },
      { page: 'vision', title: 'Vision board', count: plural(visionCount(plan), 'vision') },
    ],
  };
}
