import type { ClockTime, DayKey } from '#foundation/basic-types.ts';
import { addDays, minutesOf, weekdayOf } from '#foundation/dates.ts';
import { compareKeys } from '#foundation/ordering.ts';
import { recordById } from '#foundation/records.ts';
import type { TimeBlock, ZoneWindow } from '#plan/document/calendar-types.ts';
import type { Habit } from '#plan/document/habit-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { SchedulingPreference, Task } from '#plan/document/task-types.ts';
import { resolveTaskPillar } from '#plan/goals/pillars.ts';
import { rootOfTask } from '#plan/lists/board-reads.ts';

/** One occurrence of a dedicated zone, on one day. */
export interface ZoneOccurrence {
  block: TimeBlock;
  /** The window it comes from; absent for a zone without windows. */
  win?: string;
  /** The day on which it shows. */
  date: DayKey;
  /** The day under which its moved and skipped occurrences are stored. */
  from: DayKey;
  start: ClockTime;
  /** "24:00" is midnight. */
  end: ClockTime;
}

/** The time of one occurrence of a zone. An end at or before the start is on the next day. */
export interface ZoneTime {
  date: DayKey;
  start: ClockTime;
  end: ClockTime;
}

/** The dedicated zones of the plan. */
export function zonesOf(plan: PlanDocument): readonly TimeBlock[] {
  return plan.timeBlocks ?? [];
}

/** The built-in zone in which nothing is ever scheduled. */
export function doNotScheduleZone(plan: PlanDocument): TimeBlock | undefined {
  return zonesOf(plan).find(({ dns }) => dns);
}

/** Every zone held on a day, by start; the Do not schedule zone only when asked for. */
export function zonesForDay(
  plan: PlanDocument,
  date: DayKey,
  { dns = false }: { dns?: boolean } = {},
): ZoneOccurrence[] {
  return zonesOf(plan)
    .filter((zone) => dns || !zone.dns)
    .flatMap((zone) => (zone.windows ? windowsOn(zone, zone.windows, date) : plainZoneOn(zone, date)))
    .sort((a, b) => compareKeys(a.start, b.start));
}

/** The key under which a moved or skipped occurrence of a window is stored. */
export function occurrenceKey(date: DayKey, windowId: string): string {
  return `${date}#${windowId}`;
}

/** Whether hours run past midnight. */
export function isOvernight({ start, end }: Pick<ZoneWindow, 'start' | 'end'>): boolean {
  return minutesOf(end) <= minutesOf(start);
}

/** The part of some hours that falls on a given day: all of them, or the part before or after midnight. */
function hoursOn(date: DayKey, held: ZoneTime): Pick<ZoneTime, 'start' | 'end'> | undefined {
  const { start, end } = held;
  if (held.date === date) return { start, end: isOvernight(held) ? '24:00' : end };
  const isTail = isOvernight(held) && minutesOf(end) > 0 && addDays(held.date, 1) === date;
  return isTail ? { start: '00:00', end } : undefined;
}

function windowsOn(block: TimeBlock, windows: readonly ZoneWindow[], date: DayKey): ZoneOccurrence[] {
  const { until, skip = [], moved = {} } = block;
  const occurrences: ZoneOccurrence[] = [];
  const add = (win: string, from: DayKey, held: ZoneTime) => {
    const hours = until && from > until ? undefined : hoursOn(date, held);
    if (hours) occurrences.push({ block, win, date, from, ...hours });
  };
  for (const { id, day, start, end } of windows) {
    for (const from of [date, addDays(date, -1)]) {
      const key = occurrenceKey(from, id);
      const isHeld = day === weekdayOf(from) && !skip.includes(from) && !skip.includes(key) && !moved[key];
      if (isHeld) add(id, from, { date: from, start, end });
    }
  }
  for (const [key, to] of Object.entries(moved)) {
    const [from = '', win] = key.split('#');
    if (win && !skip.includes(key)) add(win, from, to);
  }
  return occurrences;
}

function plainZoneOn(block: TimeBlock, date: DayKey): ZoneOccurrence[] {
  const { start, end, repeat = [], until, moved = {} } = block;
  const inTime = date >= block.date && (!until || date <= until);
  const occurs = inTime && (repeat.length ? repeat.includes(weekdayOf(date)) : date === block.date);
  const occurrences: ZoneOccurrence[] = [];
  if (occurs && !block.skip?.includes(date) && !moved[date]) {
    occurrences.push({ block, date, from: date, start, end });
  }
  for (const [from, to] of Object.entries(moved)) {
    if (to.date === date) occurrences.push({ block, date, from, start: to.start, end: to.end });
  }
  return occurrences;
}

/** Whether a zone is kept for certain things that still exist. Any other zone is open for everything. */
export function isLinkedZone(
  { lists, goals, pillars, habits }: PlanDocument,
  { dns, boardIds, pillarIds, habitIds }: TimeBlock,
): boolean {
  const isAnyIn = (records: readonly { id: string }[], ids: readonly string[] = []) =>
    ids.some((id) => recordById(records, id));
  const isLinked =
    isAnyIn(lists, boardIds) ||
    isAnyIn(goals, boardIds) ||
    isAnyIn(pillars, pillarIds) ||
    isAnyIn(habits, habitIds);
  return isLinked && !dns;
}

/**
 * Whether a zone is kept for a task: through the task's list, goal or pillar, or because the task is assigned to it.
 */
export function zoneAcceptsTask(
  plan: PlanDocument,
  zone: TimeBlock,
  task: Pick<Task, 'goalId' | 'listId' | 'pillarId' | 'zoneId'>,
): boolean {
  if (zone.dns) return false;
  if (recordById(plan.timeBlocks, task.zoneId)) return task.zoneId === zone.id;
  const boards = [task.listId, rootOfTask(plan, task)?.id];
  if (zone.boardIds?.some((id) => boards.includes(id))) return true;
  if (!zone.pillarIds?.length) return false;
  const pillarId = resolveTaskPillar(plan, task);
  return pillarId !== null && zone.pillarIds.includes(pillarId);
}

/** Whether a zone is kept for a habit. */
export function zoneHasHabit(zone: TimeBlock, habit: Pick<Habit, 'id'>): boolean {
  return !zone.dns && zone.habitIds?.includes(habit.id) === true;
}

/** The dedicated zone that is reserved for a habit, if there is one. */
export function zoneOfHabit(plan: PlanDocument, habit: Pick<Habit, 'id'>): TimeBlock | undefined {
  return zonesOf(plan).find((zone) => zoneHasHabit(zone, habit));
}

/** The hours of a zone in the form of scheduling preferences. */
export function zoneWindowsAsPreference(zone: TimeBlock): SchedulingPreference['windows'] {
  const days = zone.repeat?.length ? zone.repeat : [weekdayOf(zone.date)];
  const hours = zone.windows ?? days.map((day) => ({ day, start: zone.start, end: zone.end }));
  return hours.map(({ day, start, end }) => ({ days: [day], from: start, to: end, rank: 'preferred' }));
}

/** When a window ends, in minutes after midnight. A window that continues into the next day ends at midnight. */
export function windowEndMinutes(start: ClockTime, end: ClockTime): number {
  return isOvernight({ start, end }) ? 24 * 60 : minutesOf(end);
}

/** A sort key that puts windows in order from Monday on, then by start. */
export function weekOrderKey({ day, start }: Pick<ZoneWindow, 'day' | 'start'>): number {
  return ((day + 6) % 7) * 24 * 60 + minutesOf(start);
}
