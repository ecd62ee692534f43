import type { DayKey } from '#foundation/basic-types.ts';
import { isAboveHours } from '#plan/calendar/calendar-events.ts';
import { isRest } from '#plan/calendar/event-hours.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import type { GoalDateMark } from '#plan/goals/milestones.ts';
import { isHabitPlannable } from '#plan/habits/habit-day-plan.ts';
import { isHabitSkipped } from '#plan/habits/habit-marks.ts';
import { isHabitPaused } from '#plan/habits/habit-rules.ts';
import { habitsOnPages } from '#plan/habits/habits-on-pages.ts';
import { habitInSpace } from '#plan/lists/spaces.ts';
import {
  type DayItem,
  eventDayItem,
  goalDayItem,
  goalMarksBetween,
  pinnedFirst,
  plannedTasksOf,
  shownEventsOf,
  taskDayItem,
  tasksDueOn,
} from './day-items.ts';

/** What the month planner shows on its days. */
export interface MonthFilter {
  /** "key" means everything that lasts all day, and everything with a Priority Pin. */
  readonly events: 'key' | 'pinned' | 'all' | 'none';
  readonly tasks: 'key' | 'pinned' | 'all' | 'none';
  readonly goals: 'both' | 'pinned' | 'none';
  readonly habits: 'none' | 'pinned' | 'all';
  readonly deadlines: boolean;
}

function isEventShown({ pinned, allDay }: DayItem, choice: MonthFilter['events']): boolean {
  return choice === 'all' || (choice !== 'none' && pinned) || (choice === 'key' && allDay === true);
}

/** The tasks planned for a day that pass the filter. */
export function monthTasksOf(plan: PlanDocument, day: DayKey, { tasks }: Pick<MonthFilter, 'tasks'>): Task[] {
  if (tasks === 'none') return [];
  return plannedTasksOf(plan, day).filter(({ starred }) => tasks === 'all' || starred === true);
}

/** The dates of goals between two days that pass the filter. */
export function monthMarks(
  plan: PlanDocument,
  first: DayKey,
  last: DayKey,
  { goals }: Pick<MonthFilter, 'goals'>,
): GoalDateMark[] {
  if (goals === 'none') return [];
  return goalMarksBetween(plan, first, last).filter(({ pinned }) => goals === 'both' || pinned);
}

function habitsOn(plan: PlanDocument, day: DayKey, choice: MonthFilter['habits']): DayItem[] {
  if (choice === 'none') return [];
  return habitsOnPages(plan)
    .filter((habit) => choice === 'all' || habit.pinned === true)
    .filter(
      (habit) =>
        habitInSpace(plan, habit) &&
        isHabitPlannable(plan, habit, day) &&
        !isHabitPaused(habit, day) &&
        !isHabitSkipped(plan, habit.id, day),
    )
    .map(({ id, label, pinned }) => ({
      kind: 'habit',
      id,
      text: `↻ ${label}`,
      tip: `Habit: ${label}`,
      pinned: pinned === true,
    }));
}

/** What the month planner shows on a day: Priority Pins first, and each task once. */
export function monthDayItems(
  plan: PlanDocument,
  day: DayKey,
  marks: readonly GoalDateMark[],
  filter: MonthFilter,
): DayItem[] {
  // As on the calendar's page, a night is only on the day on which it begins.
  const events = shownEventsOf(plan, day)
    .filter((event) => !isRest(event) || isAboveHours(plan, event))
    .map((event) => eventDayItem(plan, event))
    .filter((item) => isEventShown(item, filter.events));
  const ofKind = (kind: GoalDateMark['kind']) => marks.filter((mark) => mark.kind === kind).map(goalDayItem);
  const due = filter.deadlines ? tasksDueOn(plan, day) : [];
  return pinnedFirst([
    ...events.filter(({ allDay }) => allDay),
    ...ofKind('goal'),
    ...ofKind('milestone'),
    ...due.map((task): DayItem => ({ ...taskDayItem(task), kind: 'due', tip: `Due: ${task.title}` })),
    ...monthTasksOf(plan, day, filter)
      .filter((task) => !due.includes(task))
      .map(taskDayItem),
    ...habitsOn(plan, day, filter.habits),
    ...events.filter(({ allDay }) => !allDay),
  ]);
}
