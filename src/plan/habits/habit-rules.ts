import type { DayKey, Weekday } from '#foundation/basic-types.ts';
import {
  addDays,
  dateKeyOf,
  daysBetween,
  everyWeekday,
  monthEnd,
  monthStart,
  shortDayNames,
  todayKey,
  weekdayOf,
  weekStart,
} from '#foundation/dates.ts';
import type { Habit, HabitMark, HabitPeriod, HabitRecurrence } from '#plan/document/habit-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { doneDaysBetween, habitEntryOn, habitEntryState, lastDoneDate } from './habit-marks.ts';
import { type HabitPauses, pausedDaysBetween } from './habit-pause.ts';
import { habitsOnPages } from './habits-on-pages.ts';

/**
 * Whether a habit is due on a day. "covered" means that its period has all its times already, and "resting" that too
 * few days have passed since it was last done.
 */
export type HabitDueState = 'off' | 'due' | 'covered' | 'resting';

/** What a day shows for a habit: its mark, or what follows from the rule. */
export type HabitDayState = HabitMark | 'off' | 'unknown';

/** The rule of a habit; one without a rule is due every day. */
export function habitRule(habit: Pick<Habit, 'recurrence' | 'timesPerWeek'>): HabitRecurrence {
  if (habit.recurrence) return habit.recurrence;
  if (habit.timesPerWeek > 0) return { kind: 'quota', times: habit.timesPerWeek, per: 'week' };
  return { kind: 'fixed', days: [...everyWeekday] };
}

/** How many marks make a day done. */
export function timesPerDay(rule: HabitRecurrence): number {
  const times = 'timesPerDay' in rule ? rule.timesPerDay : undefined;
  return typeof times === 'number' && times > 1 ? Math.floor(times) : 1;
}

/** The period over which a rule counts, or null if it has none. */
export function rulePeriod(rule: HabitRecurrence): HabitPeriod | null {
  return 'per' in rule ? rule.per : null;
}

/** The first day of the period that holds a day. */
export function periodStart(day: DayKey, per: HabitPeriod): DayKey {
  if (per === 'day') return day;
  return per === 'week' ? weekStart(day) : monthStart(day);
}

/** The last day of the period that holds a day. */
export function periodEnd(day: DayKey, per: HabitPeriod): DayKey {
  if (per === 'day') return day;
  return per === 'week' ? addDays(weekStart(day), 6) : monthEnd(day);
}

/** Every day of the period that holds a day. */
export function periodDays(day: DayKey, per: HabitPeriod): DayKey[] {
  const start = periodStart(day, per);
  return Array.from({ length: daysLeftInPeriod(start, per) }, (_, index) => addDays(start, index));
}

/** The days left in a period, the day itself among them. */
export function daysLeftInPeriod(day: DayKey, per: HabitPeriod): number {
  return daysBetween(day, periodEnd(day, per)) + 1;
}

/** a day, a week, a month */
export function perWords(per: HabitPeriod): string {
  return `a ${per}`;
}

/** today, this week, this month */
export function thisPeriodWords(per: HabitPeriod): string {
  return per === 'day' ? 'today' : `this ${per}`;
}

/** Weekdays by their short names, from Sunday on. */
export function weekdayNames(days: readonly Weekday[]): string {
  return days.map((day) => shortDayNames[day]).join(', ');
}

/** A rule in words. */
export function describeHabitRule(rule: HabitRecurrence): string {
  const times = timesPerDay(rule);
  switch (rule.kind) {
    case 'limit':
      if (rule.atMost > 0) return `at most ${rule.atMost}× ${perWords(rule.per)}`;
      return rule.per === 'day' ? 'never' : `not at all ${thisPeriodWords(rule.per)}`;
    case 'quota':
      return `${rule.times}× ${perWords(rule.per)}, any days${times > 1 ? `, ${times}× on a day` : ''}`;
    case 'after':
      return rule.everyDays === 1
        ? 'the day after each time'
        : `every ${rule.everyDays} days after each time`;
    case 'fixed':
      return rule.days.length ? `${weekdaysText(rule.days)}${times > 1 ? `, ${times}× a day` : ''}` : 'never';
  }
}

/** Weekdays in words: "weekdays", "weekends", or their names. */
export function weekdaysText(days: readonly Weekday[]): string {
  const sorted = sortedWeekdays(days);
  const wellKnown: Record<string, string> = { '0123456': 'every day', '12345': 'weekdays', '06': 'weekends' };
  return wellKnown[sorted.join('')] ?? weekdayNames(sorted);
}

/** Weekdays in order from Sunday, without repeats and invalid values. */
export function sortedWeekdays(days: readonly Weekday[]): Weekday[] {
  return everyWeekday.filter((day) => days.includes(day));
}

/** The mark to store for a day on which the habit was marked `count` times. */
export function habitStateForCount(rule: HabitRecurrence, count: number): HabitMark | 'unknown' {
  if (count <= 0) return 'unknown';
  if (rule.kind === 'limit') return 'slipped';
  return count >= timesPerDay(rule) ? 'done' : 'partial';
}

/** How many times a habit was marked on a day. A day marked as done has all its times, whatever way it was marked. */
export function habitEntryCount(
  plan: PlanDocument,
  habit: Pick<Habit, 'id' | 'recurrence' | 'timesPerWeek'>,
  day: DayKey,
): number {
  const entry = habitEntryOn(plan, habit.id, day);
  if (!entry) return 0;
  const count = Math.max(0, Math.floor(entry.count ?? (entry.state === 'slipped' ? 1 : 0)));
  return entry.state === 'done' ? Math.max(count, timesPerDay(habitRule(habit))) : count;
}

/** Whether a day's state counts as kept. */
export function isDoneState(state: HabitDayState): boolean {
  return state === 'done' || state === 'auto';
}

/** On how many days of a period a habit was done. */
export function doneInPeriod(
  plan: PlanDocument,
  habit: Pick<Habit, 'id'>,
  day: DayKey = todayKey(),
  per: HabitPeriod = 'week',
): number {
  return doneDaysBetween(plan, habit.id, periodStart(day, per), periodEnd(day, per));
}

/** How many slips a limit had in its period; 0 for other rules. */
export function limitCountInPeriod(plan: PlanDocument, habit: Habit, day: DayKey = todayKey()): number {
  const rule = habitRule(habit);
  if (rule.kind !== 'limit') return 0;
  return periodDays(day, rule.per).reduce((sum, each) => sum + habitEntryCount(plan, habit, each), 0);
}

/** The first day of a habit, or null when it is not known. */
export function habitStart(habit: Pick<Habit, 'createdAt'>): DayKey | null {
  return habit.createdAt ? dateKeyOf(habit.createdAt) : null;
}

/** Whether a habit is tracked, neither graduated nor let go. */
export function isHabitTracking(habit: Pick<Habit, 'status'>): boolean {
  return (habit.status ?? 'tracking') === 'tracking';
}

/** Whether a habit rests on a day because the person paused it. */
export function isHabitPaused(habit: HabitPauses, day: DayKey = todayKey()): boolean {
  return pausedDaysBetween(habit, day, day) > 0;
}

/**
 * What a habit remembers about its weekdays when it gets another rule today. Weekdays that are added don't count before
 * today, because they would all turn into missed ones. If a weekday is removed and added again on the same day, nothing
 * changes.
 */
export function weekdayDates(
  habit: Pick<Habit, 'recurrence' | 'timesPerWeek' | 'daysSince' | 'daysUntil'>,
  next: HabitRecurrence,
): Pick<Habit, 'daysSince' | 'daysUntil'> {
  // A rule of another kind, such as three times a week, has no weekdays that could be missed.
  const daysOf = (rule: HabitRecurrence) => (rule.kind === 'fixed' ? rule.days : []);
  const [before, after] = [daysOf(habitRule(habit)), daysOf(next)];
  const today = todayKey();
  const datesOf = (days: readonly Weekday[]) => Object.fromEntries(days.map((day) => [day, today]));
  const removed = before.filter((day) => !after.includes(day));
  const added = after.filter((day) => !before.includes(day) && habit.daysUntil?.[day] !== today);
  return {
    ...(added.length > 0 && { daysSince: { ...habit.daysSince, ...datesOf(added) } }),
    ...(removed.length > 0 && { daysUntil: { ...habit.daysUntil, ...datesOf(removed) } }),
  };
}

/** Whether a habit with fixed weekdays counts on a day. */
export function isFixedDay({ daysSince }: Habit, days: readonly Weekday[], day: DayKey): boolean {
  const weekday = weekdayOf(day);
  return days.includes(weekday) && day >= (daysSince?.[weekday] ?? '');
}

/** Whether a day lies before a habit was begun. */
export function isBeforeStart(habit: Pick<Habit, 'createdAt'>, day: DayKey): boolean {
  return day < (habitStart(habit) ?? '');
}

/** Whether the rule of a habit asks for it on a day. */
export function habitDueState(plan: PlanDocument, habit: Habit, day: DayKey = todayKey()): HabitDueState {
  if (isBeforeStart(habit, day) || isHabitPaused(habit, day)) return 'off';
  const rule = habitRule(habit);
  switch (rule.kind) {
    case 'limit':
      return 'off';
    case 'fixed':
      return isFixedDay(habit, rule.days, day) ? 'due' : 'off';
    case 'quota':
      if (habitEntryState(plan, habit.id, day) === 'done') return 'due';
      return doneInPeriod(plan, habit, day, rule.per) >= rule.times ? 'covered' : 'due';
    case 'after': {
      // On the day on which it is done it stays due, so that the mark can be seen and taken back.
      const last = lastDoneDate(plan, habit.id, addDays(day, -1));
      return last && daysBetween(last, day) < rule.everyDays ? 'resting' : 'due';
    }
  }
}

/** Whether a habit is due on a day. */
export function isHabitDue(plan: PlanDocument, habit: Habit, day: DayKey): boolean {
  return habitDueState(plan, habit, day) === 'due';
}

/** What a day shows for a habit. */
export function habitDayState(plan: PlanDocument, habit: Habit, day: DayKey): HabitDayState {
  const rule = habitRule(habit);
  const marked = habitEntryState(plan, habit.id, day);
  if (rule.kind === 'limit') {
    if (marked === 'skipped') return 'skipped';
    if (habitEntryCount(plan, habit, day) > 0) return 'slipped';
    if (isBeforeStart(habit, day)) return 'off';
    return day > todayKey() ? 'unknown' : 'done';
  }
  if (marked !== 'unknown') return marked;
  const due = habitDueState(plan, habit, day);
  if (due === 'covered') return 'auto';
  if (due !== 'due') return 'off';
  if (day >= todayKey()) return 'unknown';
  return rule.kind === 'fixed' ? 'missed' : 'off';
}

/** How a day went for a habit; "open" while it is neither kept nor missed. */
export function habitDayResult(plan: PlanDocument, habit: Habit, day: DayKey): 'missed' | 'done' | 'open' {
  const state = habitDayState(plan, habit, day);
  if (state === 'missed') return 'missed';
  return isDoneState(state) ? 'done' : 'open';
}

/** The tracked habits that are due on a day, as pages show them; those of a secluded list only if the list is named. */
export function dueHabits(plan: PlanDocument, day: DayKey = todayKey(), listId?: string): Habit[] {
  return habitsOnPages(plan, listId)
    .filter((habit) => isHabitTracking(habit) && isHabitDue(plan, habit, day))
    .sort((a, b) => a.order - b.order);
}
