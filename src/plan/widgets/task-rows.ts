import type { DayKey } from '#foundation/basic-types.ts';
import {
  addDays,
  clockText,
  dayNameShort,
  daysBetween,
  shortDateLabel,
  shortDayLabel,
  shortDayOrYear,
} from '#foundation/dates.ts';
import { groupBy } from '#foundation/grouping.ts';
import type { Habit } from '#plan/document/habit-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { pillarById, pillarsOfTask, userPillars } from '#plan/goals/pillars.ts';
import { habitTimeOnDay } from '#plan/habits/habit-day-plan.ts';
import { habitEntryState, isHabitSkipped } from '#plan/habits/habit-marks.ts';
import {
  dueHabits,
  habitEntryCount,
  habitRule,
  habitStateForCount,
  isDoneState,
} from '#plan/habits/habit-rules.ts';
import { listBoards } from '#plan/lists/board-reads.ts';
import { listLabelById } from '#plan/lists/owned-lists.ts';
import { impactLevels, impactOf } from '#plan/tasks/impact.ts';
import type { WidgetGroupRow, WidgetRow, WidgetTaskRow } from './content-types.ts';
import { readTaskSource } from './task-source.ts';
import type { TasksWidgetFields } from './widget-config.ts';
import { dueDayOf, inWidgetOrder, taskStartOn, widgetTasks } from './widget-tasks.ts';

/** What is written beside a task that is not late: its list, its day, or at most its time. */
export type MetaMode = 'list' | 'day' | 'time';

export function groupRow(label: string, tone: WidgetGroupRow['tone'] = 'quiet'): WidgetGroupRow {
  return { t: 'group', label, tone };
}

/** The name of a day on a widget that shows the day `shown`. */
export function dayLabel(day: DayKey, shown: DayKey): string {
  if (day === shown) return 'Today';
  return day === addDays(shown, 1) ? 'Tomorrow' : shortDayLabel(day);
}

const isLate = (task: Task, day: DayKey) => task.status === 'open' && (dueDayOf(task) ?? day) < day;

function metaOf(plan: PlanDocument, task: Task, day: DayKey, mode: MetaMode, shown: DayKey): string {
  const due = dueDayOf(task);
  if (due && isLate(task, shown))
    return due === addDays(shown, -1) ? 'Yesterday' : shortDayOrYear(due, shown);
  if (mode === 'day' && due && due !== day) {
    if (due === addDays(day, 1)) return 'Tomorrow';
    // A weekday alone would be taken for the nearest one.
    return Math.abs(daysBetween(day, due)) < 7 ? dayNameShort(due) : shortDateLabel(due);
  }
  const start = due === day && taskStartOn(task, day);
  if (start) return clockText(start);
  return (mode === 'list' && listLabelById(plan, task.listId)) || '';
}

/**
 * The row for a task of a day. Whether the task is late depends on the day that the widget shows, which may be an
 * earlier one.
 */
export function widgetTaskRow(
  plan: PlanDocument,
  task: Task,
  day: DayKey,
  mode: MetaMode,
  { opens = 'task', shown = day }: { opens?: TasksWidgetFields['taskOpens']; shown?: DayKey } = {},
): WidgetTaskRow {
  const { id, title, status, starred = false, listId } = task;
  return {
    t: 'task',
    kind: 'task',
    id,
    title,
    meta: metaOf(plan, task, day, mode, shown),
    metaTone: isLate(task, shown) ? 'bad' : 'quiet',
    ring: impactOf(task),
    done: status === 'done',
    pinned: starred,
    url: opens === 'list' && listId ? `list?q=${encodeURIComponent(listId)}` : `task:${id}`,
  };
}

/** The habits that are to be done on a day; those of a secluded list only on a widget for that list. */
export function widgetHabits(plan: PlanDocument, day: DayKey, listId?: string): Habit[] {
  return dueHabits(plan, day, listId).filter(({ id }) => !isHabitSkipped(plan, id, day));
}

/** Whether a habit was done on a day as often as it should be. */
export function isHabitDoneOn(plan: PlanDocument, habit: Habit, day: DayKey): boolean {
  const count = habitEntryCount(plan, habit, day);
  return (
    isDoneState(habitEntryState(plan, habit.id, day)) ||
    habitStateForCount(habitRule(habit), count) === 'done'
  );
}

/** A habit as a widget shows it on a day. */
export function widgetHabitRow(plan: PlanDocument, habit: Habit, day: DayKey): WidgetTaskRow {
  const { id, label, pinned = false } = habit;
  return {
    t: 'task',
    kind: 'habit',
    id,
    title: label,
    meta: clockText(habitTimeOnDay(plan, habit, day)),
    metaTone: 'quiet',
    ring: impactOf(habit),
    done: isHabitDoneOn(plan, habit, day),
    pinned,
    url: 'habits',
  };
}

/** How tasks are grouped under headings. */
interface Headings {
  of(task: Task): string;
  /** The heading for late tasks. */
  late?: string;
  /** The headings that come first, in their order. All others are in the order of their first tasks. */
  first: readonly string[];
  last?: string;
}

const pinnedHeading = 'Priority Pin';
const lateHeading = 'Overdue';

function headingsOf(plan: PlanDocument, group: string, day: DayKey): Headings | undefined {
  switch (group) {
    case 'date':
      return {
        of(task) {
          const due = dueDayOf(task);
          if (!due) return 'No date';
          if (isLate(task, day)) return lateHeading;
          return due < day ? 'Today' : dayLabel(due, day);
        },
        late: lateHeading,
        first: [lateHeading, 'Today', 'Tomorrow'],
        last: 'No date',
      };
    case 'list':
      return {
        of: (task) => listLabelById(plan, task.listId) || 'No list',
        first: listBoards(plan, { includeHidden: true }).map(({ name }) => name),
        last: 'No list',
      };
    case 'priority': {
      const labels = new Map(impactLevels.map(({ id, label }) => [id, label]));
      return { of: (task) => labels.get(impactOf(task)) ?? 'Low', first: [...labels.values()] };
    }
    case 'pinned':
      return { of: ({ starred }) => (starred ? pinnedHeading : 'Everything else'), first: [pinnedHeading] };
    case 'pillar':
      return {
        of: (task) => pillarById(plan, pillarsOfTask(plan, task)[0])?.name ?? 'No pillar',
        first: userPillars(plan).map(({ name }) => name),
        last: 'No pillar',
      };
    default:
      return undefined;
  }
}

function inHeadingOrder(groups: ReadonlyMap<string, Task[]>, { first, last }: Headings): [string, Task[]][] {
  const place = (label: string) => {
    const known = first.indexOf(label);
    if (known >= 0) return known;
    return first.length + Number(label === last);
  };
  return [...groups].sort(([a], [b]) => place(a) - place(b));
}

/** The rows of a list of tasks on a day. */
export function tasksWidgetRows(plan: PlanDocument, config: TasksWidgetFields, day: DayKey): WidgetRow[] {
  const { source, group, habits, taskOpens } = config;
  const { kind, id } = readTaskSource(source);
  const shownHabits = habits ? widgetHabits(plan, day, kind === 'list' ? id : undefined) : [];
  const habitRows = shownHabits.map((habit) => widgetHabitRow(plan, habit, day));
  const above = habitRows.length > 0 ? [groupRow('Habits'), ...habitRows] : [];
  const tasks = inWidgetOrder(widgetTasks(plan, config, day), config);
  const isDated = group === 'date' || source === 'today';
  const mode: MetaMode = isDated && group !== 'list' ? 'list' : 'day';
  const rowOf = (task: Task) => widgetTaskRow(plan, task, day, mode, { opens: taskOpens });
  const headings = headingsOf(plan, group, day);
  if (!headings) {
    return [
      ...above,
      ...(above.length > 0 && tasks.length > 0 ? [groupRow('Tasks')] : []),
      ...tasks.map(rowOf),
    ];
  }
  const groups = inHeadingOrder(groupBy(tasks, headings.of), headings);
  return [
    ...above,
    ...groups.flatMap(([label, some]) => [
      groupRow(label, label === headings.late ? 'bad' : 'quiet'),
      ...some.map(rowOf),
    ]),
  ];
}
