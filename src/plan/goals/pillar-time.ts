import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, dateKeyOf, daysBetween, minutesNow, minutesOf, todayKey } from '#foundation/dates.ts';
import { calendarEventId, isBusyTimed, planEvents } from '#plan/calendar/calendar-events.ts';
import { calendarSources } from '#plan/calendar/calendar-sources.ts';
import { countedEnd } from '#plan/calendar/event-hours.ts';
import { eventsBehind } from '#plan/calendar/event-tasks.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { uniqueIds } from '#plan/links/record-links.ts';
import { taskMinutes } from '#plan/tasks/task-length.ts';
import { advancesGoal } from './goal-queries.ts';
import { isOffBalanceTask, isSourceOffBalance, pillarById, pillarsOfTask } from './pillars.ts';

/** A minute of a day, on the plan's clock. */
export interface DayMinute {
  day: DayKey;
  minute: number;
}

/** Minutes of events that are over, and of those still to come. */
export interface EventMinutes {
  pastMin: number;
  aheadMin: number;
}

/** Minutes spent on upkeep, and on active goals. */
export interface DoneMinutes {
  maintainMin: number;
  buildMin: number;
}

/** A task or event that served several pillars at once. */
export interface MultiPillarItem {
  id: string;
  title: string;
  min: number;
  pillarIds: string[];
}

interface SplitOption {
  /** Divides the time of an item between its pillars; otherwise each of them gets all of it. */
  split?: boolean | undefined;
}

const presentMoment = (): DayMinute => ({ day: todayKey(), minute: minutesNow() });

/** The pillars of an event: its own, else that of its calendar unless the person chose none. */
export function eventPillars(
  event: Pick<CalendarEvent, 'pillarId' | 'pillarIds' | 'sourceId'>,
  sourcePillars: ReadonlyMap<string, string | null | undefined>,
): string[] {
  if (event.pillarIds) return uniqueIds(event.pillarIds);
  return uniqueIds([event.pillarId === undefined ? sourcePillars.get(event.sourceId) : event.pillarId]);
}

interface TimedEvent {
  event: CalendarEvent;
  minutes: number;
  pillarIds: string[];
  past: boolean;
}

/**
 * The busy events between two days, also those that count for no pillar, but not those that the given tasks follow.
 */
function timedEvents(
  plan: PlanDocument,
  from: DayKey,
  to: DayKey,
  now: DayMinute,
  tasks: readonly Task[] = [],
): TimedEvent[] {
  const leftOut = eventsBehind(tasks);
  const sourcePillars = new Map(calendarSources(plan).map((source) => [source.id, source.pillarId]));
  return planEvents(plan).flatMap((event): TimedEvent[] => {
    if (event.date < from || event.date > to || !event.start || !event.end) return [];
    const end = minutesOf(countedEnd(event) ?? '');
    const minutes = end - minutesOf(event.start);
    const pillarIds = eventPillars(event, sourcePillars);
    if (minutes <= 0 || isSourceOffBalance(plan, event.sourceId)) return [];
    if (!isBusyTimed(plan, event) || leftOut.has(calendarEventId(event))) return [];
    const past = end <= daysBetween(event.date, now.day) * 24 * 60 + now.minute;
    return [{ event, minutes, pillarIds, past }];
  });
}

/**
 * The minutes that timed events between two days give to each pillar. Events that the given tasks follow are left out.
 */
export function eventMinutesByPillar(
  plan: PlanDocument,
  from: DayKey,
  to: DayKey,
  now: DayMinute = presentMoment(),
  options: SplitOption & { tasks?: readonly Task[] } = {},
): Map<string, EventMinutes> {
  const totals = new Map<string, EventMinutes>();
  for (const { minutes, pillarIds, past } of timedEvents(plan, from, to, now, options.tasks)) {
    for (const id of pillarIds) {
      const total = totals.get(id) ?? { pastMin: 0, aheadMin: 0 };
      total[past ? 'pastMin' : 'aheadMin'] += options.split ? minutes / pillarIds.length : minutes;
      totals.set(id, total);
    }
  }
  return totals;
}

/** The timed events between two days that are over and served several pillars. */
export function multiPillarEvents(
  plan: PlanDocument,
  from: DayKey,
  to: DayKey,
  now: DayMinute = presentMoment(),
): MultiPillarItem[] {
  return timedEvents(plan, from, to, now)
    .filter(({ past, pillarIds }) => past && pillarIds.length > 1)
    .map(({ event, minutes, pillarIds }) => ({ id: event.id, title: event.title, min: minutes, pillarIds }));
}

/** The tasks done between two days that count for pillars. */
function tasksDoneBetween(plan: PlanDocument, from: DayKey, to: DayKey): Task[] {
  // Finding the day in the plan's zone is slow. It is at most one day away from the stored date, so most tasks can be
  // ruled out without it.
  const earliest = addDays(from, -1);
  const latest = addDays(to, 1);
  return plan.tasks.filter((task) => {
    if (task.status !== 'done' || !task.doneAt) return false;
    const written = task.doneAt.slice(0, 10);
    if (written < earliest || written > latest) return false;
    const day = dateKeyOf(task.doneAt);
    return day >= from && day <= to && !isOffBalanceTask(plan, task);
  });
}

/** The minutes logged by hand between two days, by pillar id; an empty id stands for no pillar. */
export function loggedMinutesByPillar(plan: PlanDocument, from: DayKey, to: DayKey): Map<string, number> {
  const totals = new Map<string, number>();
  for (const { kind, day, pillarId = '', minutes = 0 } of plan.activity ?? []) {
    if (kind === 'logged' && day >= from && day <= to) {
      totals.set(pillarId, (totals.get(pillarId) ?? 0) + minutes);
    }
  }
  return totals;
}

/**
 * The minutes that went into each pillar between two days, by id; an empty id stands for time without a known pillar.
 */
export function doneMinutesByPillar(
  plan: PlanDocument,
  from: DayKey,
  to: DayKey,
  options: SplitOption = {},
): Map<string, DoneMinutes> {
  const totals = new Map<string, DoneMinutes>();
  const keyOf = (id: string) => pillarById(plan, id)?.id ?? '';
  const add = (key: string, field: keyof DoneMinutes, minutes: number) => {
    const total = totals.get(key) ?? { maintainMin: 0, buildMin: 0 };
    total[field] += minutes;
    totals.set(key, total);
  };

  const tasks = tasksDoneBetween(plan, from, to);
  for (const task of tasks) {
    const keys = new Set(pillarsOfTask(plan, task).map(keyOf));
    if (!keys.size) keys.add('');
    const minutes = options.split ? taskMinutes(task) / keys.size : taskMinutes(task);
    const field = advancesGoal(plan, task) ? 'buildMin' : 'maintainMin';
    for (const key of keys) add(key, field, minutes);
  }
  for (const { minutes, pillarIds, past } of timedEvents(plan, from, to, presentMoment(), tasks)) {
    if (!past) continue;
    const ids = pillarIds.length > 0 ? pillarIds : [''];
    for (const id of ids) add(keyOf(id), 'maintainMin', options.split ? minutes / ids.length : minutes);
  }
  for (const [id, minutes] of loggedMinutesByPillar(plan, from, to)) add(keyOf(id), 'maintainMin', minutes);
  return totals;
}

/** What was done between two days for several pillars at once, the longest first. */
export function multiPillarItems(plan: PlanDocument, from: DayKey, to: DayKey): MultiPillarItem[] {
  const tasks = tasksDoneBetween(plan, from, to).map((task) => ({
    id: task.id,
    title: task.title,
    min: taskMinutes(task),
    pillarIds: pillarsOfTask(plan, task),
  }));
  return [...tasks, ...multiPillarEvents(plan, from, to)]
    .map((item) => ({ ...item, pillarIds: item.pillarIds.filter((id) => pillarById(plan, id)) }))
    .filter((item) => item.pillarIds.length > 1)
    .sort((a, b) => b.min - a.min);
}
