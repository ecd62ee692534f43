import type { DayKey } from '#foundation/basic-types.ts';
import {
  addDays,
  addMonths,
  clockText,
  monthStart,
  weekDates,
  weekdayOf,
  weekStart,
} from '#foundation/dates.ts';
import { compareKeys } from '#foundation/ordering.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import type { Habit } from '#plan/document/habit-types.ts';
import type { BlockConfig } from '#plan/document/layout-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { habitsOfDay } from '#plan/habits/habit-day-plan.ts';
import { habitInSpace } from '#plan/lists/spaces.ts';
import { scopeUnit } from '#plan/pages/page-dates.ts';
import { isOffCalendar, tasksByDay } from '#plan/tasks/task-queries.ts';
import { eventsForView } from './calendar-events.ts';
import { calendarSources } from './calendar-sources.ts';
import { type AgendaItem, agendaEvent, agendaHabit, agendaTask, withoutResting } from './day-agenda.ts';
import { hoursText } from './event-hours.ts';

/** How much a schedule shows at once. */
export type ScheduleRange = 'day' | 'week' | 'month';

/** What a schedule block shows, and how. */
export interface ScheduleSettings {
  readonly range: ScheduleRange;
  /** As a list, or on a grid of hours; a month is always a list. */
  readonly shape: 'agenda' | 'grid';
  /** The only calendars whose events are shown, in blocks from earlier versions; otherwise null. */
  readonly sources: readonly string[] | null;
  /** The calendars whose events are left out, so that one that is connected later is shown. */
  readonly calendarsOff: readonly string[];
  readonly withTasks: boolean;
  readonly withHabits: boolean;
  /** Whether Saturdays and Sundays are shown, where there are several days. */
  readonly weekends: boolean;
  /** The most rows of a list. */
  readonly limit: number;
  /** The hours of a grid: at least two of them. */
  readonly startHour: number;
  readonly endHour: number;
}

const shortestGrid = 2;
const lastHour = 24;

function wholeWithin(value: unknown, usual: number, min: number, max: number): number {
  const number = Number(value);
  return Math.min(max, Math.max(min, Number.isFinite(number) ? Math.round(number) : usual));
}

function hoursOf({ startHour, endHour }: BlockConfig): Pick<ScheduleSettings, 'startHour' | 'endHour'> {
  const start = wholeWithin(startHour, 6, 0, lastHour - 1);
  const end = Math.max(wholeWithin(endHour, 22, 0, lastHour), Math.min(lastHour, start + shortestGrid));
  return { startHour: Math.min(start, end - shortestGrid), endHour: end };
}

function rangeOf({ range }: BlockConfig): ScheduleRange {
  if (range === 'view') return scopeUnit();
  return range === 'week' || range === 'month' ? range : 'day';
}

/**
 * Turns the stored settings of a schedule into valid ones. A schedule that follows its page takes the dates of the page
 * being drawn.
 */
export function normalizeScheduleConfig(config: BlockConfig): ScheduleSettings {
  const { shape, sources, calendarsOff, withTasks, withHabits, weekends, limit } = config;
  const range = rangeOf(config);
  return {
    range,
    // Earlier versions called the grid "day".
    shape: range !== 'month' && (shape === 'grid' || shape === 'day') ? 'grid' : 'agenda',
    sources: Array.isArray(sources) ? sources.map(String) : null,
    calendarsOff: Array.isArray(calendarsOff) ? calendarsOff.map(String) : [],
    withTasks: withTasks !== false,
    withHabits: withHabits !== false,
    weekends: weekends !== false,
    limit: wholeWithin(limit, 8, 1, 50),
    ...hoursOf(config),
  };
}

type Days = Pick<ScheduleSettings, 'range' | 'weekends'>;

/** The whole weeks that hold a month. */
function weeksOfMonth(anchor: DayKey): DayKey[] {
  const first = monthStart(anchor);
  const next = addMonths(first, 1);
  const days: DayKey[] = [];
  for (let week = weekStart(first); week < next; week = addDays(week, 7)) days.push(...weekDates(week));
  return days;
}

/** The days that a schedule shows when it is centred on a given one. */
export function scheduleDays({ range, weekends }: Days, anchor: DayKey): DayKey[] {
  if (range === 'day') return [anchor];
  const days = range === 'week' ? weekDates(weekStart(anchor)) : weeksOfMonth(anchor);
  return weekends ? days : days.filter((day) => ![0, 6].includes(weekdayOf(day)));
}

/** The day around which a schedule shows its days after some steps forward, or backward when negative. */
export function stepScheduleAnchor(
  { range }: Pick<ScheduleSettings, 'range'>,
  anchor: DayKey,
  steps: number,
): DayKey {
  if (range === 'month') return addMonths(monthStart(anchor), steps);
  return addDays(anchor, range === 'week' ? 7 * steps : steps);
}

type Calendars = Pick<ScheduleSettings, 'sources' | 'calendarsOff'>;

/** The ids of the calendars whose events a schedule shows, or null for all. */
export function scheduleCalendarIds(
  plan: PlanDocument,
  { sources, calendarsOff }: Calendars,
): readonly string[] | null {
  if (sources || calendarsOff.length === 0) return sources;
  return calendarSources(plan).flatMap(({ id }) => (calendarsOff.includes(id) ? [] : id));
}

/** The events of a day; `view` is the page whose choice of calendars applies. */
export function scheduleEvents(
  plan: PlanDocument,
  settings: Calendars,
  day: DayKey,
  view?: string,
): CalendarEvent[] {
  const shown = scheduleCalendarIds(plan, settings);
  return eventsForView(plan, day, view).filter(({ sourceId }) => !shown || shown.includes(sourceId));
}

/**
 * The tasks planned for a day, including done ones; `place` is the page whose choice of lists applies, and `passes` its
 * filter.
 */
export function scheduleTasks(
  plan: PlanDocument,
  { withTasks }: Pick<ScheduleSettings, 'withTasks'>,
  day: DayKey,
  place = 'calendar',
  passes: (task: Task) => boolean = () => true,
): Task[] {
  if (!withTasks) return [];
  return (tasksByDay(plan).get(day) ?? []).filter(
    (task) => task.status !== 'released' && !isOffCalendar(plan, task, place) && passes(task),
  );
}

/** The habits of a day in the current space, without those that are paused, skipped or moved to another day. */
export function scheduleHabits(
  plan: PlanDocument,
  { withHabits }: Pick<ScheduleSettings, 'withHabits'>,
  day: DayKey,
): Habit[] {
  if (!withHabits) return [];
  const habits = habitsOfDay(plan, day).filter((habit) => habitInSpace(plan, habit));
  return withoutResting(plan, habits, day);
}

/** Something on a schedule, with its time in words. */
export interface ScheduleItem extends AgendaItem {
  readonly when: string;
}

/** What a schedule shows of a day: what has no time comes first. */
export function scheduleDayItems(
  plan: PlanDocument,
  settings: ScheduleSettings,
  day: DayKey,
  { view, place, passes }: { view: string | undefined; place: string; passes?: (task: Task) => boolean },
): ScheduleItem[] {
  const events = scheduleEvents(plan, settings, day, view).map(
    (event): ScheduleItem => ({ ...agendaEvent(plan, event), when: hoursText(event) }),
  );
  const timed = (item: AgendaItem, untimed: string): ScheduleItem => ({
    ...item,
    when: item.at ? clockText(item.at) : untimed,
  });
  return [
    ...events,
    ...scheduleTasks(plan, settings, day, place, passes).map((task) =>
      timed(agendaTask(plan, task), 'no time'),
    ),
    ...scheduleHabits(plan, settings, day).map((habit) => timed(agendaHabit(plan, habit, day), 'sometime')),
  ].sort((a, b) => compareKeys(a.at ?? '', b.at ?? ''));
}
