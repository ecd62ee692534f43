import type { DayKey } from '#foundation/basic-types.ts';
import { minutesOf } from '#foundation/dates.ts';
import { eventsOnDate, isEventVisible } from '#plan/calendar/calendar-events.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { taskMinutes } from '#plan/tasks/task-length.ts';
import { tasksOfDay } from '#plan/tasks/task-queries.ts';
import { planViewConfig } from './planner-prefs.ts';
import { dayPlanOf } from './suggestions.ts';

/** Why a task is suggested for focusing on. */
export type FocusTag = 'Now' | 'Priority Pin' | 'Due today' | 'Overdue' | 'Planned';

/** A task to focus on. */
export interface FocusPick {
  readonly task: Task;
  readonly tag: FocusTag;
}

/** Something that takes time on a day, in minutes after midnight. */
export interface BusyItem {
  readonly kind: 'event' | 'task';
  readonly title: string;
  readonly start: number;
  readonly end: number;
}

const leastBusyMinutes = 15;
/** How many minutes before its start a task counts as the one for now. */
const leadMinutes = 30;
const endOfDay = 24 * 60;
/** How many minutes an event without an end is assumed to last. */
const openEventMinutes = 60;

const busyMinutes = (task: Task) => Math.max(leastBusyMinutes, taskMinutes(task));
const startOf = ({ scheduledStart }: Task) => (scheduledStart ? minutesOf(scheduledStart) : endOfDay);

/** The label for a task of the day, and how well the task fits: the lowest rank comes first. */
function fitOnDay(task: Task, day: DayKey, now: number): { tag: FocusTag; rank: number } {
  const start = startOf(task);
  const isNow = task.scheduledStart && start - leadMinutes <= now && now < start + busyMinutes(task);
  if (isNow) return { tag: 'Now', rank: 0 };
  if (task.starred) return { tag: 'Priority Pin', rank: 1 };
  if (task.deadline && task.deadline <= day) return { tag: 'Due today', rank: 2 };
  return { tag: 'Planned', rank: 4 };
}

function fitOverdue({ starred }: Task): { tag: FocusTag; rank: number } {
  return starred ? { tag: 'Priority Pin', rank: 1.5 } : { tag: 'Overdue', rank: 3 };
}

/** The open tasks of a day, and those left from earlier days, that fit a minute best, without the skipped ones. */
export function focusCandidates(
  plan: PlanDocument,
  day: DayKey,
  now: number,
  skipped: ReadonlySet<string> = new Set(),
  count = 3,
): FocusPick[] {
  const dayPlan = dayPlanOf(plan, planViewConfig(plan, 'today'), day);
  const isOffered = ({ id, status }: Task) => status === 'open' && !skipped.has(id);
  const onDay = dayPlan.day.filter(isOffered);
  const overdue = dayPlan.overdue.map(({ task }) => task).filter(isOffered);
  return [
    ...onDay.map((task) => ({ task, ...fitOnDay(task, day, now) })),
    ...overdue.map((task) => ({ task, ...fitOverdue(task) })),
  ]
    .sort(
      (a, b) =>
        a.rank - b.rank || startOf(a.task) - startOf(b.task) || (a.task.order ?? 0) - (b.task.order ?? 0),
    )
    .slice(0, count)
    .map(({ task, tag }) => ({ task, tag }));
}

/** The task that fits a minute of a day best, without the skipped ones. */
export function topFocusCandidate(
  plan: PlanDocument,
  day: DayKey,
  now: number,
  skipped?: ReadonlySet<string>,
): FocusPick | undefined {
  return focusCandidates(plan, day, now, skipped, 1)[0];
}

/** The minutes of its day that an event takes, if it has a time. */
export function eventSpan({
  allDay,
  start,
  end,
}: CalendarEvent): Pick<BusyItem, 'start' | 'end'> | undefined {
  if (allDay || !start) return undefined;
  const from = minutesOf(start);
  const to = end ? minutesOf(end) : from + openEventMinutes;
  // An event that ends at midnight or later takes the rest of the day.
  return { start: from, end: to <= from ? endOfDay : to };
}

/** What takes time on a day between two minutes, sorted by start. `withoutTask` is the id of a task to leave out. */
export function busyItems(
  plan: PlanDocument,
  day: DayKey,
  from: number,
  to: number,
  withoutTask?: string,
): BusyItem[] {
  const events = eventsOnDate(plan, day).flatMap((event): BusyItem[] => {
    const minutes = eventSpan(event);
    if (!minutes || event.free || !isEventVisible(plan, event)) return [];
    return [{ kind: 'event', title: event.title, ...minutes }];
  });
  const tasks = tasksOfDay(plan, day, 'calendar').flatMap((task): BusyItem[] => {
    if (task.status !== 'open' || !task.scheduledStart || task.id === withoutTask) return [];
    const start = startOf(task);
    return [{ kind: 'task', title: task.title, start, end: start + busyMinutes(task) }];
  });
  return [...events, ...tasks]
    .filter(({ start, end }) => start < to && end > from)
    .sort((a, b) => a.start - b.start);
}
