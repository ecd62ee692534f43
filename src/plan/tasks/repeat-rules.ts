import type { DayKey, Weekday } from '#foundation/basic-types.ts';
import {
  addDays,
  addMonths,
  dayNumber,
  daysBetween,
  daysInMonth,
  monthEnd,
  monthStart,
  weekdayOf,
} from '#foundation/dates.ts';
import type { RepeatRule } from '#plan/document/task-types.ts';
import { possibleDay } from '#plan/typing/possible-days.ts';

/** A rule that has not been checked yet. Only its unit is required. */
export type RepeatRuleDraft = { unit: RepeatRule['unit'] } & {
  [Field in keyof RepeatRule]?: RepeatRule[Field] | null | undefined;
};

/** The next occurrence of a series. */
export interface NextOccurrence {
  date: DayKey;
  /** How many occurrences were done or skipped before this one. */
  doneCount: number;
}

/** The rule that a new repeat starts from. */
export const defaultRepeatRule: Readonly<RepeatRule> = { unit: 'week', n: 1, from: 'scheduled' };

/** Monday to Friday. */
export const workWeek: readonly Weekday[] = [1, 2, 3, 4, 5];

// The most steps that are taken to bring a task up to date that nobody has touched for long: a hundred years of days.
const maxCatchUpSteps = 36_525;

const wholeIn = (value: unknown, least: number, most: number): value is number =>
  Number.isInteger(value) && Number(value) >= least && Number(value) <= most;

function atLeastOne(value: unknown): number {
  const rounded = Math.round(Number(value));
  return Number.isFinite(rounded) ? Math.max(1, rounded) : 1;
}

/** A rule in the form in which it is stored: with valid numbers, and only the fields that its unit uses. */
export function normalizeRepeatRule(rule: RepeatRuleDraft): RepeatRule {
  const monthly = rule.unit === 'month';
  const fixed = monthly && Boolean(rule.fixed);
  const listed = Array.isArray(rule.days) ? rule.days.map(Number).filter((day) => wholeIn(day, 0, 6)) : [];
  const days = [...new Set(listed)].sort((a, b) => a - b);
  return {
    unit: rule.unit,
    n: atLeastOne(rule.n),
    ...(days.length && { days }),
    ...(monthly && rule.monthMode && { monthMode: rule.monthMode }),
    ...((monthly || rule.unit === 'year') &&
      wholeIn(rule.dayOfMonth, 1, 31) && { dayOfMonth: rule.dayOfMonth }),
    ...(monthly && wholeIn(rule.weekOfMonth, 1, 5) && { weekOfMonth: rule.weekOfMonth }),
    ...(fixed && { fixed }),
    ...(fixed && wholeIn(rule.weekday, 0, 6) && { weekday: rule.weekday }),
    from: rule.from === 'completed' ? 'completed' : 'scheduled',
    until: rule.until ?? null,
    count: rule.count == null ? null : atLeastOne(rule.count),
  };
}

/** The day of the month that a rule keeps to. A rule from the 31st returns to the 31st after a short month. */
export function anchoredDayOfMonth(rule: RepeatRule, day: DayKey): number {
  const number = dayNumber(day);
  const kept = rule.dayOfMonth ?? 0;
  return kept > number && number === daysInMonth(day) ? kept : number;
}

/**
 * The week of the month that a rule keeps to, 1 to 5. A rule for the last week keeps to the last one, even in months
 * where that is the fourth.
 */
export function anchoredWeekOfMonth(rule: RepeatRule, day: DayKey): number {
  const number = dayNumber(day);
  if (rule.weekOfMonth === 5 && number + 7 > daysInMonth(day)) return 5;
  return Math.min(5, Math.ceil(number / 7));
}

/**
 * Anchors a monthly or yearly rule that names no day to the task's day. One for a weekday, such as the second Tuesday,
 * keeps to that from then on. Other rules stay as they are.
 */
export function anchorRepeatToDate(rule: RepeatRule, day: DayKey | null): RepeatRule {
  if (!day || rule.fixed || (rule.unit !== 'month' && rule.unit !== 'year')) return rule;
  const anchored = { ...rule, dayOfMonth: anchoredDayOfMonth(rule, day) };
  if (rule.unit === 'year') return anchored;
  const weekOfMonth = anchoredWeekOfMonth(rule, day);
  return rule.monthMode === 'weekday'
    ? { ...rule, fixed: true, weekday: weekdayOf(day), weekOfMonth }
    : { ...anchored, weekOfMonth };
}

/** The nth occurrence of a weekday in the month of a day; 5 or more means the last one. */
export function weekdayInMonth(month: DayKey, weekday: Weekday, nth: number): DayKey {
  const first = monthStart(month);
  const ahead = ((weekday - weekdayOf(first) + 7) % 7) + 7 * (Math.min(nth, 5) - 1);
  return addDays(first, ahead < daysInMonth(first) ? ahead : ahead - 7);
}

function fixedDayIn(rule: RepeatRule, month: DayKey): DayKey {
  if (rule.monthMode === 'lastDay') return monthEnd(month);
  if (rule.monthMode === 'weekday') {
    return weekdayInMonth(month, rule.weekday ?? weekdayOf(monthStart(month)), rule.weekOfMonth ?? 1);
  }
  return addMonths(month, 0, rule.dayOfMonth ?? 1);
}

/** The day of a fixed monthly rule in a month; the month index is 0 to 11 and rolls into other years. */
export function monthRepeatDay(rule: RepeatRule, year: number, monthIndex: number): DayKey | null {
  const month = possibleDay(addMonths(`${String(year).padStart(4, '0')}-01-01`, monthIndex));
  return month && fixedDayIn(rule, month);
}

function nextWeeklyDate(rule: RepeatRule, day: DayKey): DayKey {
  const [first] = rule.days ?? [];
  if (first === undefined) return addDays(day, 7 * rule.n);
  const weekday = weekdayOf(day);
  const later = rule.days?.find((listed) => listed > weekday);
  return addDays(day, later === undefined ? 7 * rule.n - weekday + first : later - weekday);
}

function nextMonthlyDate(rule: RepeatRule, day: DayKey): DayKey | null {
  if (rule.fixed) {
    const own = fixedDayIn(rule, day);
    if (own > day) return own;
  } else if (rule.monthMode !== 'weekday') {
    return addMonths(day, rule.n, anchoredDayOfMonth(rule, day));
  }
  const month = possibleDay(addMonths(day, rule.n, 1));
  if (!month) return null;
  return rule.fixed
    ? fixedDayIn(rule, month)
    : weekdayInMonth(month, weekdayOf(day), anchoredWeekOfMonth(rule, day));
}

const nextDateByUnit: Record<RepeatRule['unit'], (rule: RepeatRule, day: DayKey) => DayKey | null> = {
  day: (rule, day) => addDays(day, rule.n),
  week: nextWeeklyDate,
  month: nextMonthlyDate,
  year: (rule, day) => addMonths(day, 12 * rule.n, anchoredDayOfMonth(rule, day)),
};

function stepOn(rule: RepeatRule, day: DayKey): DayKey | null {
  const next = nextDateByUnit[rule.unit]?.(rule, day);
  return next ? possibleDay(next) : null;
}

/** The next day of a rule after a day, or none when there is no such day before the year 10000. */
export function nextRepeatDate(rule: RepeatRuleDraft, day: DayKey): DayKey | null {
  return stepOn(normalizeRepeatRule(rule), day);
}

/** Whether a day is one of the rule's own days. For a rule that follows its task, every day is. */
export function isRepeatDay(rule: RepeatRuleDraft, day: DayKey): boolean {
  const normal = normalizeRepeatRule(rule);
  if (normal.unit === 'week' && normal.days) return normal.days.includes(weekdayOf(day));
  return !normal.fixed || fixedDayIn(normal, day) === day;
}

/** The first day of a rule on or after a day. */
export function firstRepeatDayFrom(rule: RepeatRuleDraft, day: DayKey): DayKey | null {
  return isRepeatDay(rule, day) ? day : nextRepeatDate(rule, day);
}

/** Whether the rule says on which days it falls, and not only how often. */
export const namesDays = ({ unit, days, fixed }: RepeatRule): boolean =>
  unit === 'week' ? Boolean(days?.length) : unit === 'month' && Boolean(fixed);

/** Whether the rule keeps its own days, whatever day one of its tasks is moved to. */
export function repeatPinsDays(rule: RepeatRule): boolean {
  return rule.from !== 'completed' && namesDays(rule);
}

/** The first day of a rule after another one that isn't before `from`. */
function nextFromSchedule(rule: RepeatRule, scheduled: DayKey, from: DayKey): DayKey | null {
  let date = stepOn(rule, scheduled);
  for (let steps = 0; date && date < from && steps < maxCatchUpSteps; steps += 1) date = stepOn(rule, date);
  return date;
}

/**
 * The next day of a rule that counts from the day on which a task was done. If the rule names a day, it is the one
 * nearest to the end of the interval. Several weekdays follow each other. The day that the task had doesn't come again.
 */
function nextFromCompletion(rule: RepeatRule, scheduled: DayKey | null, doneOn: DayKey): DayKey | null {
  const due = stepOn({ ...defaultRepeatRule, unit: rule.unit, n: rule.n }, doneOn);
  if (!due || !namesDays(rule)) return due;
  const last = scheduled && scheduled > doneOn ? scheduled : doneOn;
  if (rule.unit === 'week' && rule.days && rule.days.length > 1) return stepOn(rule, last);

  const each = { ...rule, n: 1 };
  let day = stepOn(each, addDays(due, -31));
  let later = day && stepOn(each, day);
  while (day && later && (day <= last || daysBetween(due, later) <= daysBetween(day, due))) {
    day = later;
    later = stepOn(each, day);
  }
  return day;
}

/** The occurrence that follows one that was done or skipped on `doneOn`, or null when the series has ended. */
export function nextAfterDone(
  rule: RepeatRuleDraft,
  scheduled: DayKey | null,
  doneOn: DayKey,
  doneBefore = 0,
): NextOccurrence | null {
  const normal = normalizeRepeatRule(rule);
  const doneCount = doneBefore + 1;
  if (normal.count && doneCount >= normal.count) return null;
  const date =
    normal.from === 'completed'
      ? nextFromCompletion(normal, scheduled, doneOn)
      : nextFromSchedule(normal, scheduled ?? doneOn, doneOn);
  return date && !(normal.until && date > normal.until) ? { date, doneCount } : null;
}
