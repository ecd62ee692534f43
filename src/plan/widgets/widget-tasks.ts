import type { ClockTime, DayKey } from '#foundation/basic-types.ts';
import { addDays } from '#foundation/dates.ts';
import { compareKeys, compareNames } from '#foundation/ordering.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { pillarsOfTask } from '#plan/goals/pillars.ts';
import { isListSecluded } from '#plan/lists/lists-on-pages.ts';
import { shownWithDoneTest } from '#plan/tasks/completed-display.ts';
import { impactRank } from '#plan/tasks/impact.ts';
import { openTasks, shownInPlaces } from '#plan/tasks/task-queries.ts';
import { readTaskSource, tasksOnList } from './task-source.ts';
import { tasksOfViewBox } from './view-boxes.ts';
import type { TasksWidgetFields, WidgetTaskSort } from './widget-config.ts';

/** The day on which a task needs attention: the one for which it is planned, or its deadline if that is earlier. */
export function dueDayOf({
  scheduledFor,
  deadline,
}: Pick<Task, 'scheduledFor' | 'deadline'>): DayKey | undefined {
  if (!scheduledFor || !deadline) return scheduledFor || deadline || undefined;
  return scheduledFor < deadline ? scheduledFor : deadline;
}

/**
 * When a task begins on a day. A task may be shown on a day because of its deadline, while its time belongs to another
 * day.
 */
export function taskStartOn(
  { scheduledFor, scheduledStart }: Pick<Task, 'scheduledFor' | 'scheduledStart'>,
  day: DayKey,
): ClockTime | undefined {
  return (scheduledFor || day) === day ? scheduledStart || undefined : undefined;
}

/**
 * The tasks from the source of a widget, before its other settings limit them: the open ones and, if asked, those done
 * on the day.
 */
function candidates(
  plan: PlanDocument,
  { source, box, done }: TasksWidgetFields,
  day: DayKey,
): readonly Task[] {
  const { kind, id } = readTaskSource(source);
  if (kind === 'view') {
    return tasksOfViewBox(plan, id, box, day, done).filter(({ listId }) => !isListSecluded(plan, listId));
  }
  if (kind === 'list') return tasksOnList(plan, id, done);
  // What the person keeps out of a page is also kept out of the widget that shows the page.
  const place = kind === 'all' ? 'tasks' : kind;
  if (!done) return openTasks(plan, place);
  const isInSight = shownWithDoneTest({ show: true, keep: 'day' }, day);
  const isShown = shownInPlaces(plan, place);
  return plan.tasks.filter((task) => isInSight(task) && isShown(task));
}

/** Returns a function that tells whether the day of a task fits the source of a widget. */
function dayTest({ source, overdue }: TasksWidgetFields, day: DayKey): (task: Task) => boolean {
  const isOfDays = source === 'today' || source === 'week';
  const last = source === 'week' ? addDays(day, 6) : day;
  return (task) => {
    const due = dueDayOf(task);
    if (isOfDays && (!due || due > last)) return false;
    // A task that was done on the day belongs to it, however late it was.
    return overdue || !due || due >= day || (isOfDays && task.status === 'done');
  };
}

const sharesOne = (wanted: readonly string[], own: readonly string[] = []) =>
  wanted.length === 0 || own.some((id) => wanted.includes(id));

// These are ranks as `impactRank` gives them.
const lowestRanks: Readonly<Record<string, number>> = { high: 0, medium: 1 };

/** The tasks that a list of tasks shows on a day. */
export function widgetTasks(plan: PlanDocument, config: TasksWidgetFields, day: DayKey): Task[] {
  const { source, done, lists, pillars, tags, priority, pinnedOnly } = config;
  const isInSight = shownWithDoneTest({ show: done, keep: 'day' }, day);
  const fitsDay = dayTest(config, day);
  const lowestRank = lowestRanks[priority] ?? Number.POSITIVE_INFINITY;
  const isOneList = readTaskSource(source).kind === 'list';
  return candidates(plan, config, day).filter(
    (task) =>
      isInSight(task) &&
      fitsDay(task) &&
      (isOneList || sharesOne(lists, [task.listId])) &&
      (!pinnedOnly || task.starred === true) &&
      impactRank(task) <= lowestRank &&
      sharesOne(tags, task.tags) &&
      (pillars.length === 0 || sharesOne(pillars, pillarsOfTask(plan, task))),
  );
}

type Compare = (a: Task, b: Task) => number;

// "~" sorts after every day and every time.
const dayOrLast = (task: Task) => dueDayOf(task) ?? '~';
const startOrLast = (task: Task) => taskStartOn(task, dayOrLast(task)) ?? '~';

const comparisons: Readonly<Record<WidgetTaskSort, Compare>> = {
  date: (a, b) => compareKeys(dayOrLast(a), dayOrLast(b)) || compareKeys(startOrLast(a), startOrLast(b)),
  priority: (a, b) => impactRank(a) - impactRank(b),
  order: (a, b) => (a.order ?? 0) - (b.order ?? 0),
  title: (a, b) => compareNames(a.title, b.title),
  added: (a, b) => compareKeys(b.createdAt, a.createdAt),
};

/** Tasks in the order of a widget, done ones after the others. */
export function inWidgetOrder(
  tasks: readonly Task[],
  { sort, thenBy }: Pick<TasksWidgetFields, 'sort' | 'thenBy'>,
): Task[] {
  const isDone = ({ status }: Task) => Number(status === 'done');
  return [...tasks].sort(
    (a, b) => isDone(a) - isDone(b) || comparisons[sort]?.(a, b) || comparisons[thenBy]?.(a, b) || 0,
  );
}
