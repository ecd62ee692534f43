import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, daysBetween, todayKey } from '#foundation/dates.ts';
import type { Habit, HabitPeriod, HabitRecurrence } from '#plan/document/habit-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import {
  doneDaysInRow,
  habitEntryState,
  isHabitSkipped,
  lastDoneDate,
  skippedDaysBetween,
} from './habit-marks.ts';
import { pausedDaysBetween } from './habit-pause.ts';
import {
  daysLeftInPeriod,
  describeHabitRule,
  doneInPeriod,
  type HabitDayState,
  habitDayState,
  habitEntryCount,
  habitRule,
  habitStart,
  isBeforeStart,
  isDoneState,
  isFixedDay,
  isHabitPaused,
  isHabitTracking,
  limitCountInPeriod,
  periodDays,
  periodEnd,
  periodStart,
  perWords,
  rulePeriod,
  sortedWeekdays,
} from './habit-rules.ts';

/** How often a habit was kept, of how often it could have been. */
export interface HabitSuccess {
  hit: number;
  of: number;
  ratio: number;
  /** What was counted. A "turn" is one time that the habit was due. */
  unit: HabitPeriod | 'turn';
}

/** Progress within the current period of a habit. */
export interface HabitPeriodProgress {
  done: number;
  /** Null when the rule sets no number. */
  want: number | null;
  daysLeft: number;
  per: HabitPeriod;
  limit: boolean;
  /** The number for the period can no longer be reached, or the limit is exceeded. */
  outOfReach: boolean;
}

/** Whether a habit has become automatic enough to stop tracking it. */
export interface GraduationOffer {
  ready: boolean;
  why: string;
}

/** A habit that was missed the last two times it was due. */
export interface MissedTwice {
  since: DayKey;
  said: string;
}

/** 25/28 days, 3/4 weeks, 2/3 times it came round */
export function successText({ hit, of, unit }: HabitSuccess): string {
  return `${hit}/${of} ${unit === 'turn' ? 'times it came round' : `${unit}s`}`;
}

function success(hit: number, of: number, unit: HabitSuccess['unit']): HabitSuccess | null {
  return of ? { hit, of, ratio: hit / of, unit } : null;
}

const mostPeriods = 400;

/** The starts of the complete periods that ended within `days` days before `day`, newest first. */
export function pastPeriodStarts(
  day: DayKey,
  per: HabitPeriod,
  days: number,
  start: DayKey | null,
): DayKey[] {
  const starts: DayKey[] = [];
  let end = addDays(periodStart(day, per), -1);
  while (starts.length < mostPeriods && daysBetween(end, day) <= days && end >= (start ?? '')) {
    const first = periodStart(end, per);
    starts.push(first);
    end = addDays(first, -1);
  }
  return starts;
}

/** The last `days` days up to `day`, newest first, without days before the habit began and without future days. */
function livedDays(habit: Habit, day: DayKey, days: number): DayKey[] {
  const today = todayKey();
  return Array.from({ length: days }, (_, index) => addDays(day, -index)).filter(
    (each) => each <= today && !isBeforeStart(habit, each),
  );
}

/**
 * Whether a habit was done too seldom in the period that begins with a day. It wasn't if it began or was paused in that
 * period, or if only the days are missing on which it was skipped.
 */
function isShort(plan: PlanDocument, habit: Habit, times: number, start: DayKey, per: HabitPeriod): boolean {
  const end = periodEnd(start, per);
  if (isBeforeStart(habit, start) || pausedDaysBetween(habit, start, end) > 0) return false;
  return doneInPeriod(plan, habit, start, per) + skippedDaysBetween(plan, habit.id, start, end) < times;
}

/**
 * How well a habit was kept over the last days, or null when there is nothing to count yet. Neither a pause nor a
 * skipped day counts against a habit: a week or month that has too few days because of them counts only if the habit
 * was done often enough all the same. So does the one in which the habit began.
 */
export function habitSuccessRatio(
  plan: PlanDocument,
  habit: Habit,
  days = 28,
  day: DayKey = todayKey(),
): HabitSuccess | null {
  const rule = habitRule(habit);
  const unskipped = () => livedDays(habit, day, days).filter((each) => !isHabitSkipped(plan, habit.id, each));
  const periods = (per: HabitPeriod) => pastPeriodStarts(day, per, days, habitStart(habit));

  if (rule.kind === 'limit' && rule.per === 'day') {
    const counted = unskipped();
    const held = counted.filter((each) => habitEntryCount(plan, habit, each) <= rule.atMost);
    return success(held.length, counted.length, 'day');
  }
  if (rule.kind === 'limit') {
    const counted = periods(rule.per);
    const held = counted.filter((start) => limitCountInPeriod(plan, habit, start) <= rule.atMost);
    return success(held.length, counted.length, rule.per);
  }
  if (rule.kind === 'quota') {
    const isMet = (start: DayKey) => doneInPeriod(plan, habit, start, rule.per) >= rule.times;
    const counted = periods(rule.per).filter(
      (start) => isMet(start) || isShort(plan, habit, rule.times, start, rule.per),
    );
    return success(counted.filter(isMet).length, counted.length, rule.per);
  }
  if (rule.kind === 'after') {
    const isDone = (each: DayKey) => habitEntryState(plan, habit.id, each) === 'done';
    const counted = unskipped().filter((each) => isDone(each) || !isHabitPaused(habit, each));
    if (counted.length < rule.everyDays) return null;
    const done = counted.filter(isDone).length;
    const turns = counted.length / rule.everyDays;
    // The last turn may still be under way, so it counts only if the habit was done often enough.
    const due = Math.min(Math.max(done, Math.floor(turns)), Math.round(turns));
    return success(Math.min(done, due), due, 'turn');
  }
  const states = unskipped()
    .map((each) => habitDayState(plan, habit, each))
    .filter((state) => state !== 'off');
  return success(states.filter(isDoneState).length, states.length, 'day');
}

const passedOver = (state: HabitDayState) => state === 'off' || state === 'skipped';

/** How many days in a row a habit with fixed days was done, up to now. */
export function habitStreak(plan: PlanDocument, habit: Habit, day: DayKey = todayKey()): number {
  if (habitRule(habit).kind !== 'fixed') return 0;
  const isOver = (each: DayKey) =>
    isBeforeStart(habit, each) || !passedOver(habitDayState(plan, habit, each));
  let each = isDoneState(habitDayState(plan, habit, day)) ? day : addDays(day, -1);
  let run = 0;
  for (let last = lastDoneDate(plan, habit.id, each); last; last = lastDoneDate(plan, habit.id, each)) {
    for (; each > last; each = addDays(each, -1)) if (isOver(each)) return run;
    const inRow = doneDaysInRow(plan, habit.id, last);
    run += inRow;
    each = addDays(last, -inRow);
  }
  return run;
}

/**
 * The longest run of done days within the last days, for habits with fixed days and for limits. If a run of fixed days
 * began earlier, all of it counts.
 */
export function bestStreak(plan: PlanDocument, habit: Habit, days = 90, day: DayKey = todayKey()): number {
  const { kind } = habitRule(habit);
  if (kind !== 'fixed' && kind !== 'limit') return 0;
  let best = habitStreak(plan, habit, day);
  let run = 0;
  let runEnd = day;
  for (const each of livedDays(habit, day, days)) {
    const state = habitDayState(plan, habit, each);
    if (passedOver(state)) continue;
    if (run === 0) runEnd = each;
    run = isDoneState(state) ? run + 1 : 0;
    best = Math.max(best, run);
  }
  return run > 0 ? Math.max(best, habitStreak(plan, habit, runEnd)) : best;
}

/** Progress within the period that contains a day. */
export function habitPeriodProgress(
  plan: PlanDocument,
  habit: Habit,
  day: DayKey = todayKey(),
): HabitPeriodProgress {
  const rule = habitRule(habit);
  const per = rulePeriod(rule) ?? 'week';
  const daysLeft = daysLeftInPeriod(day, per);
  const progress = { per, daysLeft, limit: false, outOfReach: false };
  if (rule.kind === 'limit') {
    const done = limitCountInPeriod(plan, habit, day);
    const want = per === 'day' ? null : rule.atMost;
    return { ...progress, done, want, limit: true, outOfReach: want !== null && done > want };
  }
  const done = doneInPeriod(plan, habit, day, per);
  if (rule.kind === 'after') return { ...progress, done, want: null };
  if (rule.kind === 'fixed') {
    const isWanted = (each: DayKey) =>
      !isHabitPaused(habit, each) || habitEntryState(plan, habit.id, each) === 'done';
    const wanted = periodDays(day, per).filter(
      (each) => !isBeforeStart(habit, each) && isFixedDay(habit, rule.days, each) && isWanted(each),
    );
    return { ...progress, done, want: wanted.length };
  }
  const [first, last] = [periodStart(day, per), periodEnd(day, per)];
  const isPaused = pausedDaysBetween(habit, first, last) === daysLeftInPeriod(first, per);
  const want = isBeforeStart(habit, last) || (isPaused && done < rule.times) ? 0 : rule.times;
  return { ...progress, done, want, outOfReach: want > 0 && done + daysLeft < want };
}

const graduationPauseDays = 56;

/** Whether a habit can stop being tracked, or null while there is too little to go by. */
export function habitGraduation(
  plan: PlanDocument,
  habit: Habit,
  day: DayKey = todayKey(),
): GraduationOffer | null {
  if (!isHabitTracking(habit)) return null;
  if (habit.gradSnoozedAt && daysBetween(habit.gradSnoozedAt, day) < graduationPauseDays) return null;
  const month = habitSuccessRatio(plan, habit, 28, day);
  if (!month || month.of < (month.unit === 'day' ? 12 : 3)) return null;
  const fortnight = habitSuccessRatio(plan, habit, 14, day);
  const misses = fortnight ? fortnight.of - fortnight.hit : 1;
  const text = successText(month);
  if (month.ratio >= 0.9 && misses === 0) {
    return {
      ready: true,
      why: `${text} over the last four weeks, and nothing missed in a fortnight. That is a habit, not a project. You can stop tracking it — Orvane will keep the record and can start asking again any time.`,
    };
  }
  return {
    ready: false,
    why:
      month.ratio >= 0.7
        ? `${text}. Close — graduation is offered at nine in ten with a clean fortnight.`
        : `${text}. Still worth tracking.`,
  };
}

/** Whether a habit was missed the last two times it was due, or null. */
export function habitMissedTwice(
  plan: PlanDocument,
  habit: Habit,
  day: DayKey = todayKey(),
): MissedTwice | null {
  if (!isHabitTracking(habit) || wasPausedLately(habit, day)) return null;
  const rule = habitRule(habit);
  switch (rule.kind) {
    case 'fixed':
      return missedTwoDays(plan, habit, rule.days, day);
    case 'quota':
      return rule.per === 'day' ? null : missedTwoPeriods(plan, habit, rule.times, rule.per, day);
    case 'after':
      return missedTwoTurns(plan, habit, rule.everyDays, day);
    case 'limit':
      return null;
  }
}

function wasPausedLately({ pausedFrom, pausedUntil }: Habit, day: DayKey): boolean {
  return !!pausedFrom && !!pausedUntil && pausedFrom <= day && pausedUntil >= addDays(day, -14);
}

function missedTwoDays(plan: PlanDocument, habit: Habit, days: number[], day: DayKey): MissedTwice | null {
  if (isDoneState(habitDayState(plan, habit, day))) return null;
  const yesterday = addDays(day, -1);
  const [last, before] = Array.from({ length: 14 }, (_, index) => addDays(yesterday, -index)).filter(
    (each) => !isBeforeStart(habit, each) && isFixedDay(habit, days, each),
  );
  if (!last || !before) return null;
  const missed = [last, before].every((each) => {
    const state = habitDayState(plan, habit, each);
    return state === 'missed' || state === 'unknown';
  });
  if (!missed) return null;
  const daily = sortedWeekdays(days).length === 7;
  return { since: before, said: `Missed ${daily ? 'yesterday and the day before' : 'the last two times'}` };
}

function missedTwoPeriods(
  plan: PlanDocument,
  habit: Habit,
  times: number,
  per: HabitPeriod,
  day: DayKey,
): MissedTwice | null {
  const since = periodStart(day, per);
  const last = periodStart(addDays(since, -1), per);
  const before = periodStart(addDays(last, -1), per);
  if (![last, before].every((start) => isShort(plan, habit, times, start, per))) return null;
  return { since, said: `Short of ${times} ${perWords(per)} for the last two ${per}s` };
}

function missedTwoTurns(
  plan: PlanDocument,
  habit: Habit,
  everyDays: number,
  day: DayKey,
): MissedTwice | null {
  const done = lastDoneDate(plan, habit.id, day);
  const from = done ?? habitStart(habit);
  if (!from) return null;
  const next = addDays(from, 1);
  const rested = pausedDaysBetween(habit, next, day) + skippedDaysBetween(plan, habit.id, next, day);
  const missedAfter = 3 * everyDays + rested;
  if (daysBetween(from, day) < missedAfter) return null;
  return {
    since: addDays(from, missedAfter),
    said: done ? `Last done ${daysBetween(done, day)} days ago` : 'Not done yet',
  };
}

function easierRecurrence(rule: HabitRecurrence): HabitRecurrence | null {
  switch (rule.kind) {
    case 'fixed':
      if (rule.days.length < 2) return null;
      return { kind: 'quota', times: rule.days.length >= 5 ? 3 : rule.days.length - 1, per: 'week' };
    case 'quota':
      if (rule.times > 1) return { kind: 'quota', times: rule.times - 1, per: rule.per };
      return rule.per === 'week' ? { kind: 'quota', times: 2, per: 'month' } : null;
    case 'after':
      return { kind: 'after', everyDays: rule.everyDays + Math.max(1, Math.ceil(rule.everyDays / 2)) };
    case 'limit':
      return null;
  }
}

/** A rule that asks less, to offer for a habit that is hard to keep, or null when there is none. */
export function easierHabitRule(habit: Habit): { recurrence: HabitRecurrence; label: string } | null {
  const recurrence = easierRecurrence(habitRule(habit));
  return recurrence && { recurrence, label: describeHabitRule(recurrence) };
}
