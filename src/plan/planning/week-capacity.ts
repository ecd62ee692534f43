import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, weekStart } from '#foundation/dates.ts';
import { groupBy } from '#foundation/grouping.ts';
import { eventsBehind } from '#plan/calendar/event-tasks.ts';
import { derived } from '#plan/document/derived.ts';
import type { Pillar } from '#plan/document/goal-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { eventMinutesByPillar } from '#plan/goals/pillar-time.ts';
import { isOffBalanceTask, pillarWeeklyTarget, resolveTaskPillar } from '#plan/goals/pillars.ts';
import { actionMinutes, isActionTask } from '#plan/tasks/task-length.ts';
import { isWaiting, taskServes, tasksOfWeek } from '#plan/tasks/task-queries.ts';
import { weekNominalHours, weekRealHours } from './day-capacity.ts';

/** The target hours of a pillar in a week, and the hours that it gets. */
export interface PillarBudget {
  pillar: Pillar;
  targetHours: number;
  plannedHours: number;
  doneHours: number;
  /** Planned hours divided by target hours; infinite when there is no target. */
  ratio: number;
}

/** How many hours a week has, and what they are planned for. */
export interface WeekCapacity {
  weekStart: DayKey;
  nominalHours: number;
  committedHours: number;
  capacityHours: number;
  /**
   * Where the capacity comes from: the person's own figure for the week, what its events leave, or simply the hours of
   * its days.
   */
  capacitySource: 'manual' | 'calendar' | 'settings';
  plannedHours: number;
  doneHours: number;
  freeHours: number;
  overcommittedBy: number;
  budgets: PillarBudget[];
  advancingMinutes: number;
  upkeepMinutes: number;
  unsortedMinutes: number;
  blockedCount: number;
}

const isDone = ({ status }: Task) => status === 'done';

function pillarBudgets(plan: PlanDocument, planned: readonly Task[], start: DayKey): PillarBudget[] {
  const counted = planned.filter((task) => !isOffBalanceTask(plan, task));
  const eventMinutes = eventMinutesByPillar(plan, start, addDays(start, 6), undefined, { tasks: counted });
  const tasksOf = groupBy(counted, (task) => resolveTaskPillar(plan, task));
  return plan.pillars
    .filter(({ stance }) => stance !== 'untracked')
    .sort((a, b) => a.order - b.order)
    .map((pillar) => {
      const tasks = tasksOf.get(pillar.id) ?? [];
      const { pastMin = 0, aheadMin = 0 } = eventMinutes.get(pillar.id) ?? {};
      const targetHours = pillarWeeklyTarget(pillar);
      const plannedHours = (actionMinutes(tasks) + pastMin + aheadMin) / 60;
      return {
        pillar,
        targetHours,
        plannedHours,
        doneHours: (actionMinutes(tasks.filter(isDone)) + pastMin) / 60,
        ratio: plannedHours === 0 ? 0 : plannedHours / targetHours,
      };
    });
}

/** Compares the hours of the week that starts on a day with what is planned for it. */
export const weekCapacity = derived((plan, start: DayKey = weekStart()): WeekCapacity => {
  const nominalHours = weekNominalHours(start, plan.settings);
  const tasks = tasksOfWeek(plan, start);
  const planned = tasks.filter(isActionTask);
  const realHours = weekRealHours(plan, start, eventsBehind(planned));
  const committedHours = Math.max(0, nominalHours - realHours);
  const own = plan.weekPlans.find((each) => each.weekStart === start)?.capacityHours ?? 0;
  const capacityHours = own > 0 ? own : realHours;
  const plannedHours = actionMinutes(planned) / 60;
  const served = groupBy(planned, (task) => taskServes(plan, task));
  return {
    weekStart: start,
    nominalHours,
    committedHours,
    capacityHours,
    capacitySource: own > 0 ? 'manual' : committedHours > 0 ? 'calendar' : 'settings',
    plannedHours,
    doneHours: actionMinutes(planned.filter(isDone)) / 60,
    freeHours: Math.max(0, capacityHours - plannedHours),
    overcommittedBy: Math.max(0, plannedHours - capacityHours),
    budgets: pillarBudgets(plan, planned, start),
    advancingMinutes: actionMinutes(served.get('advancing') ?? []),
    upkeepMinutes: actionMinutes(served.get('upkeep') ?? []),
    unsortedMinutes: actionMinutes(served.get('unsorted') ?? []),
    blockedCount: tasks.filter(isWaiting).length,
  };
});
