import type { ClockTime, DayKey } from '#foundation/basic-types.ts';
import { minutesOf, padClock, todayKey } from '#foundation/dates.ts';
import { sortedBy } from '#foundation/ordering.ts';
import { recordById } from '#foundation/records.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { resolveTaskPillar } from '#plan/goals/pillars.ts';
import { listBoards, rootOfTask } from '#plan/lists/board-reads.ts';
import { busyIntervals } from '#plan/planning/day-capacity.ts';
import { impactLevels, impactRank, storedImpact } from '#plan/tasks/impact.ts';
import { taskMinutes } from '#plan/tasks/task-length.ts';
import { openTasks } from '#plan/tasks/task-queries.ts';
import { laterDayOf, usualDay } from '#plan/tasks/task-series.ts';
import { keepsEventTime } from './event-tasks.ts';
import { findFreeTime, heldMinutes, type Interval, taskIntervals } from './free-time.ts';
import { windowEndMinutes, type ZoneOccurrence, zoneAcceptsTask } from './zones.ts';

/** The start that was found for a task on a day. */
export interface PlacedTask {
  id: string;
  start: ClockTime;
}

/** Which tasks got a time on a day, and which did not. */
export interface DayPlacements {
  placed: PlacedTask[];
  /** Those for which there was no room. */
  left: Task[];
}

const fillStep = 15;
const noPillar = 9999;

/** Whether an open task has no time yet. One that follows an all-day event needs none. */
export function needsTime(plan: PlanDocument, task: Task): boolean {
  return task.status === 'open' && !task.scheduledStart && !keepsEventTime(plan, task);
}

function compareParts(a: readonly (number | string)[], b: readonly (number | string)[]): number {
  const at = a.findIndex((part, index) => part !== b[index]);
  return at < 0 ? 0 : (a[at] ?? 0) < (b[at] ?? 0) ? -1 : 1;
}

/**
 * The open tasks without a time, in the order in which they are given one: the most important and most urgent first.
 */
export function autoScheduleOrder(plan: PlanDocument, tasks: readonly Task[]): Task[] {
  const positions = new Map(listBoards(plan, { includeHidden: true }).map(({ id }, at) => [id, at]));
  const partsOf = (task: Task) => {
    const position = positions.get(rootOfTask(plan, task)?.id ?? '');
    const pillar = position === undefined && recordById(plan.pillars, resolveTaskPillar(plan, task));
    return [
      task.starred ? 0 : 1,
      storedImpact(task) ? impactRank(task) : impactLevels.length,
      // Sorts after every day.
      task.deadline || '~',
      position === undefined ? 1 : 0,
      position ?? (pillar ? pillar.order : noPillar),
      task.order ?? 0,
    ];
  };
  return sortedBy(
    tasks.filter((task) => needsTime(plan, task)),
    partsOf,
    compareParts,
  );
}

/** Finds a time on a day for as many of the tasks as have room there. Does not change the plan. */
export function placeTasksOnDay(
  plan: PlanDocument,
  day: DayKey,
  tasks: readonly Task[],
  { now }: { now?: ClockTime | undefined } = {},
): DayPlacements {
  const placements: DayPlacements = { placed: [], left: [] };
  const taken: Interval[] = [];
  for (const task of autoScheduleOrder(plan, tasks)) {
    const search = { today: day, from: day, days: 1, alsoTaken: taken, ...(now && { now }) };
    const { placement } = findFreeTime(plan, { kind: 'task', task }, search);
    if (placement) {
      const start = minutesOf(placement.start);
      taken.push([start, start + placement.minutes]);
      placements.placed.push({ id: task.id, start: placement.start });
    } else placements.left.push(task);
  }
  return placements;
}

/**
 * Whether a task can't be put off until a day: it would be past a deadline that is still ahead, or missing on a day of
 * its series from today on.
 */
function cannotWait(plan: PlanDocument, task: Task, day: DayKey): boolean {
  const { scheduledFor, deadline, repeat } = task;
  const today = todayKey();
  if (scheduledFor === day) return false;
  if (deadline && deadline >= today && deadline < day) return true;
  const own = usualDay(task);
  if (!repeat || !own) return false;
  const next = own < today ? laterDayOf(plan, { ...task, scheduledFor: own }, today) : own;
  return next !== undefined && next < day;
}

/**
 * The tasks that could go into a zone on a day: those without a time that are planned until then and can wait, and
 * those without a day.
 */
export function tasksWaitingForZone(
  plan: PlanDocument,
  { block, date }: Pick<ZoneOccurrence, 'block' | 'date'>,
): Task[] {
  const waiting = openTasks(plan, 'calendar').filter(
    (task) =>
      !task.scheduledStart &&
      (!task.scheduledFor || task.scheduledFor <= date) &&
      !cannotWait(plan, task, date) &&
      zoneAcceptsTask(plan, block, task),
  );
  return autoScheduleOrder(plan, waiting);
}

/** Finds a time in one occurrence of a zone for as many of the tasks as have room there. Does not change the plan. */
export function fillZone(
  plan: PlanDocument,
  zone: ZoneOccurrence,
  tasks: readonly Task[],
  { now }: { now?: ClockTime | undefined } = {},
): DayPlacements {
  const lengthOf = (task: Task) => heldMinutes({ estimateMin: taskMinutes(task) });
  const taken: Interval[] = [
    ...busyIntervals(plan, zone.date),
    ...taskIntervals(plan, zone.date, ({ status }) => status !== 'released', lengthOf),
  ];
  const from = Math.max(minutesOf(zone.start), now ? minutesOf(now) : 0);
  const to = windowEndMinutes(zone.start, zone.end);

  const placements: DayPlacements = { placed: [], left: [] };
  for (const task of autoScheduleOrder(plan, tasks)) {
    const length = lengthOf(task);
    const isFree = (start: number) => !taken.some(([busy, end]) => busy < start + length && end > start);
    let start = Math.ceil(from / fillStep) * fillStep;
    while (start + length <= to && !isFree(start)) start += fillStep;
    if (zoneAcceptsTask(plan, zone.block, task) && start + length <= to) {
      taken.push([start, start + length]);
      placements.placed.push({ id: task.id, start: padClock(start) });
    } else placements.left.push(task);
  }
  return placements;
}
