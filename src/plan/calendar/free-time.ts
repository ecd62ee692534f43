import type { ClockTime, DayKey, Weekday } from '#foundation/basic-types.ts';
import { addDays, minutesNow, minutesOf, padClock, todayKey, weekdayOf } from '#foundation/dates.ts';
import { compareKeys, sortedBy } from '#foundation/ordering.ts';
import { recordById } from '#foundation/records.ts';
import type { TimeBlock } from '#plan/document/calendar-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { SchedulingPreference, Task } from '#plan/document/task-types.ts';
import { habitMinutes, habitPlanDays, habitTimeOnDay } from '#plan/habits/habit-day-plan.ts';
import { isHabitTracking } from '#plan/habits/habit-rules.ts';
import { habitsInUse } from '#plan/habits/habits-on-pages.ts';
import { boardRecord, rootOfTask } from '#plan/lists/board-reads.ts';
import { busyIntervals } from '#plan/planning/day-capacity.ts';
import { isPutAway, tasksByDay } from '#plan/tasks/task-queries.ts';
import { resolveSchedulingPreference, type SchedulableItem } from './scheduling-preferences.ts';
import {
  isLinkedZone,
  windowEndMinutes,
  type ZoneTime,
  zoneAcceptsTask,
  zoneHasHabit,
  zonesForDay,
  zonesOf,
  zoneWindowsAsPreference,
} from './zones.ts';

/** A part of a day, from one minute after midnight to another. */
export type Interval = readonly [start: number, end: number];

/** A time that was found for something. */
export interface FreeTimePlacement {
  date: DayKey;
  start: ClockTime;
  minutes: number;
  /** The reason for this time, worded as the end of a sentence. */
  why: string;
  /** Whether the deadline has passed by then. */
  late: boolean;
}

/** Where a search for a free time begins and how far it goes. */
export interface FreeTimeSearch {
  today?: DayKey;
  from?: DayKey;
  days?: number;
  /** The current time of day, unless another one is given. */
  now?: ClockTime;
  /** What is taken on the searched days, besides what the plan says. */
  alsoTaken?: readonly Interval[];
}

type Windows = SchedulingPreference['windows'];

const dayLong = 24 * 60;
const shortestTask = 15;
const startsEvery = 30;
const anyTime: Windows = [{ days: [0, 1, 2, 3, 4, 5, 6], from: '00:00', to: '24:00', rank: 'ok' }];

/** How many minutes a task takes on the calendar. */
export function heldMinutes({ estimateMin }: Pick<Task, 'estimateMin'>): number {
  return Math.max(shortestTask, estimateMin || 0);
}

/** The parts of a day that are taken, and those of the day before, which may go on past midnight. */
function withEveningBefore(date: DayKey, takenOn: (day: DayKey) => readonly Interval[]): Interval[] {
  const before = takenOn(addDays(date, -1)).map(([start, end]): Interval => [start - dayLong, end - dayLong]);
  return [...before, ...takenOn(date)];
}

/** The parts of a day that the tasks with a time take, as far as they count. */
export function taskIntervals(
  plan: PlanDocument,
  date: DayKey,
  counts: (task: Task) => boolean,
  lengthOf: (task: Task) => number = heldMinutes,
): Interval[] {
  return withEveningBefore(date, (day) =>
    (tasksByDay(plan).get(day) ?? []).flatMap((task): Interval[] => {
      if (!task.scheduledStart || isPutAway(plan, task) || !counts(task)) return [];
      const start = minutesOf(task.scheduledStart);
      return [[start, start + lengthOf(task)]];
    }),
  );
}

/**
 * The parts of a day that are taken, as far as the given task or habit is concerned. Zones that are kept for other
 * things are taken, too, unless it is looked for within a zone of its own.
 */
function takenFor(plan: PlanDocument, date: DayKey, item: SchedulableItem, isInOwnZone: boolean): Interval[] {
  const own = item.kind === 'task' ? item.task.id : item.habit.id;
  const isHeldToZone = item.kind === 'task' && recordById(plan.timeBlocks, item.task.zoneId) !== undefined;
  const isOpenTo = (zone: TimeBlock) => {
    if (zone.dns) return false;
    if (isInOwnZone) return true;
    const takes =
      item.kind === 'task' ? zoneAcceptsTask(plan, zone, item.task) : zoneHasHabit(zone, item.habit);
    return takes || !(isLinkedZone(plan, zone) || isHeldToZone);
  };
  const tasks = taskIntervals(plan, date, ({ id, status }) => id !== own && status === 'open');
  const habits = habitsInUse(plan).flatMap((habit) => {
    if (habit.id === own || !isHabitTracking(habit)) return [];
    return withEveningBefore(date, (day): Interval[] => {
      const time = habitTimeOnDay(plan, habit, day);
      return time ? [[minutesOf(time), minutesOf(time) + habitMinutes]] : [];
    });
  });
  const zones = zonesForDay(plan, date, { dns: true })
    .filter(({ block }) => !isOpenTo(block))
    .map(({ start, end }): Interval => [minutesOf(start), windowEndMinutes(start, end)]);
  return [...busyIntervals(plan, date), ...tasks, ...habits, ...zones];
}

/** The first minute from which enough time is free, or null when there is none. */
export function firstGap(busy: readonly Interval[], from: number, to: number, length: number): number | null {
  let free = from;
  for (const [start, end] of busy) {
    if (end <= free) continue;
    if (start >= to) break;
    if (start - free >= length) return free;
    free = end;
  }
  return to - free >= length ? free : null;
}

/** The first result that an attempt gives for one of the choices. */
function firstOf<T, Answer>(
  choices: readonly T[],
  attempt: (choice: T) => Answer | undefined,
): Answer | undefined {
  for (const choice of choices) {
    const answer = attempt(choice);
    if (answer !== undefined) return answer;
  }
  return undefined;
}

/** A search for a free time for one thing, over some days. */
class TimeSearch {
  readonly #plan: PlanDocument;
  readonly #item: SchedulableItem;
  readonly #length: number;
  readonly #days: readonly DayKey[];
  readonly #today: DayKey;
  readonly #earliestToday: number;
  readonly #alsoTaken: readonly Interval[];
  /** The days on which a time must be free, if it is for all of them: those of a habit in the next week. */
  readonly #everyDay: readonly DayKey[] | undefined;
  readonly #taken = new Map<string, readonly Interval[]>();

  constructor(
    plan: PlanDocument,
    item: SchedulableItem,
    { today = todayKey(), from = today, days = 7, now, alsoTaken = [] }: FreeTimeSearch,
    isForEveryDay: boolean,
  ) {
    this.#plan = plan;
    this.#item = item;
    this.#today = today;
    this.#alsoTaken = alsoTaken;
    this.#length = item.kind === 'task' ? heldMinutes(item.task) : habitMinutes;
    const minute = now ? minutesOf(now) : today === todayKey() ? minutesNow() : 0;
    this.#earliestToday = Math.ceil(minute / startsEvery) * startsEvery;

    const planDays = item.kind === 'habit' ? habitPlanDays(item.habit) : null;
    const nextDays = (count: number) =>
      Array.from({ length: count }, (_, index) => addDays(from, index)).filter(
        (day) => !planDays || planDays.includes(weekdayOf(day)),
      );
    this.#days = nextDays(days).filter((day) => day >= today);
    this.#everyDay = isForEveryDay ? nextDays(7) : undefined;
  }

  /** What is taken on a day, or on every day for which the time is meant, if these are among the weekdays. */
  #takenOn(day: DayKey, isInOwnZone = false, weekdays?: readonly Weekday[]): readonly Interval[] {
    const days = this.#everyDay?.filter((each) => !weekdays || weekdays.includes(weekdayOf(each))) ?? [day];
    const key = `${isInOwnZone} ${days.join()}`;
    const taken =
      this.#taken.get(key) ??
      [
        ...days.flatMap((each) => takenFor(this.#plan, each, this.#item, isInOwnZone)),
        ...this.#alsoTaken,
      ].sort(([a], [b]) => a - b);
    this.#taken.set(key, taken);
    return taken;
  }

  #place(
    day: DayKey,
    { start, end }: Pick<ZoneTime, 'start' | 'end'>,
    why: string,
    taken: readonly Interval[],
  ): FreeTimePlacement | undefined {
    const first = Math.max(minutesOf(start), day === this.#today ? this.#earliestToday : 0);
    const minute = firstGap(taken, first, windowEndMinutes(start, end), this.#length);
    if (minute === null) return undefined;
    const deadline = this.#item.kind === 'task' ? this.#item.task.deadline : null;
    const late = Boolean(deadline && deadline < day);
    return { date: day, start: padClock(minute), minutes: this.#length, why, late };
  }

  /** The first free time in some windows of the week. On each day, the preferred windows come first. */
  inWindows(
    windows: Windows,
    why: (rank: string) => string,
    takenOn = (day: DayKey) => this.#takenOn(day),
  ): FreeTimePlacement | undefined {
    const order = ({ rank, from }: Windows[number]) => minutesOf(from) - (rank === 'preferred' ? 24 * 60 : 0);
    return firstOf(this.#days, (day) =>
      firstOf(
        windows
          .filter((window) => window.days.includes(weekdayOf(day)))
          .sort((one, other) => order(one) - order(other)),
        ({ from, to, rank }) =>
          this.#place(
            day,
            { start: from, end: to },
            why(rank === 'preferred' ? 'a preferred time' : 'an OK time'),
            takenOn(day),
          ),
      ),
    );
  }

  /** The first free time in the zones that are kept for the thing. */
  inOwnZones(): FreeTimePlacement | undefined {
    const [plan, item] = [this.#plan, this.#item];
    if (item.kind === 'habit') {
      const found = zonesOf(plan).flatMap((zone) => {
        if (!zoneHasHabit(zone, item.habit)) return [];
        const windows = zoneWindowsAsPreference(zone);
        const weekdays = windows.flatMap(({ days }) => days);
        const takenOn = (day: DayKey) => this.#takenOn(day, true, weekdays);
        return this.inWindows(windows, () => 'in its dedicated zone', takenOn) ?? [];
      });
      return sortedBy(found, ({ date, start }) => `${date} ${start}`, compareKeys)[0];
    }
    return firstOf(this.#days, (day) => {
      const zones = zonesForDay(plan, day).filter(({ block }) => zoneAcceptsTask(plan, block, item.task));
      if (!zones.length) return undefined;
      const taken = this.#takenOn(day, true);
      return firstOf(zones, (zone) => this.#place(day, zone, `in your ${zone.block.name} zone`, taken));
    });
  }
}

/** The zones in which something must stay, in words; undefined when it may be anywhere. */
function zonesOnly(plan: PlanDocument, item: SchedulableItem): string | undefined {
  const everyZone = 'Dedicated zones';
  if (item.kind === 'habit') return item.habit.outsideZones === false ? everyZone : undefined;
  const zone = recordById(plan.timeBlocks, item.task.zoneId);
  if (zone) return `${zone.name} zone`;
  const boards = [recordById(plan.lists, item.task.listId), boardRecord(plan, rootOfTask(plan, item.task))];
  return boards.some((board) => board?.outsideZones === false) ? everyZone : undefined;
}

/**
 * The first free time for a task or habit, or the reason why there is none. The search begins with the zones kept for
 * it, then looks where the person prefers such things, then anywhere else that is allowed. Nothing is booked.
 */
export function findFreeTime(
  plan: PlanDocument,
  item: SchedulableItem,
  options: FreeTimeSearch = {},
): { placement: FreeTimePlacement | null; reason: string } {
  const { days = 7 } = options;
  const noRoom = `No room ${days === 1 ? 'today' : `in the next ${days} days`}`;
  const answer = (placement: FreeTimePlacement | undefined, reason: string) =>
    placement ? { placement, reason: '' } : { placement: null, reason };

  const find = (search: TimeSearch) => {
    const own = search.inOwnZones();
    const zones = zonesOnly(plan, item);
    if (own || zones) return answer(own, `${noRoom} in its ${zones}.`);

    const { pref, from: source } = resolveSchedulingPreference(plan, item);
    const wanted = search.inWindows(pref.windows, (rank) => `${rank} from ${source}`);
    const outside = () =>
      search.inWindows(anyTime, () => `outside ${source} — it was full, so your open time`);
    return answer(wanted ?? (pref.strict === false ? outside() : undefined), `${noRoom} inside ${source}.`);
  };
  if (item.kind === 'habit') {
    // A habit has the same time on each of its days. Without chosen days, one that is free on some of them will do.
    const found = find(new TimeSearch(plan, item, options, true));
    if (found.placement || habitPlanDays(item.habit)) return found;
  }
  return find(new TimeSearch(plan, item, options, false));
}
