import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, dateKeyOf, dayNameShort, daysBetween, todayKey } from '#foundation/dates.ts';
import { compareKeys } from '#foundation/ordering.ts';
import { plural } from '#foundation/text.ts';
import { derived, derivedInOrder } from '#plan/document/derived.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { PlanViewConfig } from '#plan/document/settings-types.ts';
import type { Task } from '#plan/document/task-types.ts';
import { resolveTaskPillar } from '#plan/goals/pillars.ts';
import { isListSecluded, isTaskHiddenInView } from '#plan/lists/placement.ts';
import { impactOf } from '#plan/tasks/impact.ts';
import { isHiddenForPlace, openTasks, tasksOfDay } from '#plan/tasks/task-queries.ts';

/** A task that is offered for a day, and why. */
export interface OfferedTask {
  readonly task: Task;
  readonly why: string;
}

/** A task that could be put on a day. */
export interface PlanSuggestion extends OfferedTask {
  /** Smaller comes first. */
  readonly rank: number;
}

/** What a day holds, and what could be put on it. */
export interface DayPlan {
  readonly day: readonly Task[];
  readonly overdue: readonly OfferedTask[];
  readonly suggested: readonly OfferedTask[];
}

/** For how many days a task that was left over or is new counts as recent. */
const recentDays = 7;
/** How many days ahead a deadline brings its task forward. */
const deadlineDays = 3;

// From how many days on an age is told in a unit, the largest first, and how many days that has.
const ageUnits: readonly (readonly [from: number, days: number, unit: string])[] = [
  [365, 365, 'year'],
  [60, 30, 'month'],
  [14, 7, 'week'],
];

/** How long something has lain, in words: 13 days, 2 weeks, 2 months, 1 year. */
export function ageWords(days: number): string {
  const [, length, unit] = ageUnits.find(([from]) => days >= from) ?? [0, 1, 'day'];
  return plural(Math.round(days / length), unit);
}

/** Whether the person is asked what to do with a task: it is open and kept out neither of the tasks nor of Clean up. */
export function isUpForDecision(plan: PlanDocument, task: Task): boolean {
  return (
    task.status === 'open' && !isHiddenForPlace(plan, task) && !isTaskHiddenInView(plan, task, 'cleanup')
  );
}

/** The day from which ages are counted while a day is planned: no later than today. */
function referenceDay(day: DayKey): DayKey {
  const today = todayKey();
  return day > today ? today : day;
}

/** Why a task that was left on an earlier day is offered for a day. */
export function overdueWhy(scheduledFor: DayKey, day: DayKey): string {
  const days = daysBetween(scheduledFor, referenceDay(day));
  if (days <= 0) return 'From today';
  return days === 1 ? 'From yesterday' : `Overdue · ${days} days`;
}

/** Gives the suggestion that a task makes for a day, if any. */
function suggestionFor(day: DayKey): (task: Task) => PlanSuggestion | undefined {
  const reference = referenceDay(day);
  const [firstRecent, lastDeadline] = [addDays(day, -recentDays), addDays(day, deadlineDays)];
  const age = (from: DayKey) => ageWords(Math.max(0, daysBetween(from, reference)));

  return (task) => {
    const { scheduledFor, deadline } = task;
    const suggest = (level: number, why: string, sortDay: DayKey): PlanSuggestion => {
      const dayNumber = Number(sortDay.replaceAll('-', ''));
      // The next deadline comes first; of all else, what is most recent.
      return { task, why, rank: level * 1e9 + (level === 2 ? dayNumber : -dayNumber) };
    };

    const isLeft = !!scheduledFor && scheduledFor < day;
    if (isLeft && scheduledFor >= firstRecent) return suggest(1, overdueWhy(scheduledFor, day), scheduledFor);
    if (deadline && deadline >= day && deadline <= lastDeadline) {
      return suggest(2, `Due ${deadline === reference ? 'today' : dayNameShort(deadline)}`, deadline);
    }
    const made = task.createdAt ? dateKeyOf(task.createdAt) : day;
    if (!isLeft && impactOf(task) === 'high') return suggest(3, 'High impact', made);
    if (isLeft) return suggest(5, `Overdue · ${age(scheduledFor)}`, scheduledFor);
    if (scheduledFor) return undefined;
    if (made < firstRecent) return suggest(6, `No date · ${age(made)}`, made);
    return suggest(4, made >= reference ? 'New · no date' : `No date · ${age(made)}`, made);
  };
}

const rankedSuggestions = derivedInOrder((plan, day: DayKey) => {
  const suggestionOf = suggestionFor(day);
  return {
    entryOf: (task: Task) =>
      task.scheduledFor === day || task.reviewOff || !isUpForDecision(plan, task)
        ? undefined
        : suggestionOf(task),
    compare: (a: PlanSuggestion, b: PlanSuggestion) => a.rank - b.rank,
  };
});

/** The tasks that could be put on a day, the most fitting first. */
export function rankSuggestions(plan: PlanDocument, day: DayKey = todayKey()): readonly PlanSuggestion[] {
  return rankedSuggestions(plan, plan.tasks, day).entries;
}

/** Whether a task is on the boards and pillars from which a planner draws. */
export function passesPlanView(
  plan: PlanDocument,
  { boards, boardIds = [], pillarIds = [] }: PlanViewConfig,
  task: Task,
): boolean {
  if (isListSecluded(plan, task.listId)) return false;
  if (boards === 'pick' && !boardIds.includes(task.listId)) return false;
  return pillarIds.length === 0 || pillarIds.includes(resolveTaskPillar(plan, task) ?? '');
}

const plannedDay = derived((plan, day: DayKey, config: PlanViewConfig): DayPlan => {
  const today = todayKey();
  const passes = (task: Task) => passesPlanView(plan, config, task);

  const onDay = tasksOfDay(plan, day).filter((task) =>
    config.todayShows === 'all' ? !isListSecluded(plan, task.listId) : passes(task),
  );
  const open = openTasks(plan, 'today');
  const overdue = !config.overdue
    ? []
    : open
        .flatMap((task) => {
          const { scheduledFor, reviewOff } = task;
          const isOverdue = !!scheduledFor && scheduledFor < today && scheduledFor !== day && !reviewOff;
          return isOverdue && passes(task)
            ? { task, why: overdueWhy(scheduledFor, today), scheduledFor }
            : [];
        })
        .sort((a, b) => compareKeys(b.scheduledFor, a.scheduledFor));

  const listed = new Set([...onDay, ...overdue.map(({ task }) => task)]);
  const suggested: OfferedTask[] = rankSuggestions(plan, day).filter(({ task }) => {
    const { scheduledFor } = task;
    if (listed.has(task) || (scheduledFor && scheduledFor < today)) return false;
    return (scheduledFor ? config.suggested : config.noDate) && passes(task);
  });
  if (config.someday) {
    const resting = open.filter((task) => task.reviewOff && !listed.has(task) && passes(task));
    suggested.push(...resting.map((task) => ({ task, why: 'Someday' })));
  }
  return { day: onDay, overdue, suggested };
});

/** What a day holds and what could be put on it, as a planner chooses its tasks. */
export function dayPlanOf(plan: PlanDocument, config: PlanViewConfig, day: DayKey): DayPlan {
  return plannedDay(plan, day, config);
}
