import type { DayKey, Weekday } from '#foundation/basic-types.ts';
import {
  addDays,
  dayNumber,
  longDayNames,
  ordinalText,
  shortDayLabel,
  todayKey,
  weekdayOf,
} from '#foundation/dates.ts';
import type { RepeatRule } from '#plan/document/task-types.ts';
import { anchorRepeatToDate, isRepeatDay, type RepeatRuleDraft, workWeek } from './repeat-rules.ts';

/** The parts of a rule that say when it repeats; the rest says from when and how often. */
export type RepeatShape = Omit<RepeatRuleDraft, 'until' | 'count' | 'from'>;

/** A common rule that is set with one press, and the test for whether the current rule is that one. */
export interface RepeatPreset {
  label: string;
  shape: RepeatShape;
  isChosen: (rule: RepeatRule) => boolean;
}

/** The weeks of a month, as a rule counts them; the fifth is the last. */
export const monthWeeks = ['first', 'second', 'third', 'fourth', 'last'] as const;

const isWorkWeek = ({ unit, days }: RepeatRule) => unit === 'week' && days?.join() === workWeek.join();

/** The default shape for a unit: a weekly rule repeats on the weekday of `day`, a monthly one on its date. */
export function shapeOfUnit(unit: RepeatRule['unit'], n: number, day: DayKey): RepeatShape {
  if (unit === 'week') return { unit, n, days: [weekdayOf(day)] };
  if (unit !== 'month') return { unit, n };
  return { unit, n, fixed: true, monthMode: 'date', dayOfMonth: dayNumber(day) };
}

/** The common rules to offer for something that is planned on `day`. */
export function repeatPresets(day: DayKey): RepeatPreset[] {
  const every = (unit: RepeatRule['unit']) => (rule: RepeatRule) => rule.unit === unit && rule.n === 1;
  return [
    { label: 'Daily', shape: shapeOfUnit('day', 1, day), isChosen: every('day') },
    {
      label: 'Weekdays',
      shape: { unit: 'week', n: 1, days: [...workWeek] },
      isChosen: (rule) => rule.n === 1 && isWorkWeek(rule),
    },
    {
      label: 'Weekly',
      shape: shapeOfUnit('week', 1, day),
      isChosen: (rule) => every('week')(rule) && (rule.days?.length ?? 0) <= 1,
    },
    { label: 'Monthly', shape: shapeOfUnit('month', 1, day), isChosen: every('month') },
    { label: 'Yearly', shape: shapeOfUnit('year', 1, day), isChosen: every('year') },
  ];
}

/**
 * Turns a monthly rule that follows its task into one that is fixed to the task's current day. Other rules stay as they
 * are.
 */
export function anchorForPicker(rule: RepeatRule, day: DayKey): RepeatRule {
  if (rule.unit !== 'month' || rule.fixed) return rule;
  const anchored = anchorRepeatToDate(rule, day);
  return anchored.fixed ? anchored : { ...anchored, fixed: true, monthMode: 'date' };
}

/**
 * The rule of something that moves to another day. One for the weekday or the day of the month that it was on is now
 * for the new one.
 */
export function ruleOnNewDay(rule: RepeatRule, from: DayKey, to: DayKey): RepeatRule {
  if (from === to || !isRepeatDay(rule, from) || rule.monthMode === 'lastDay') return rule;
  if (rule.unit === 'week') return rule.days?.length === 1 ? { ...rule, days: [weekdayOf(to)] } : rule;
  const { fixed, dayOfMonth, ...loose } = rule;
  return fixed ? anchorForPicker(loose, to) : rule;
}

/** The days of a rule with their article: "a Monday or Wednesday", "the 15th". */
export function ruleDayText({ unit, days, monthMode, weekOfMonth, weekday, dayOfMonth }: RepeatRule): string {
  const names = (some: readonly Weekday[]) => some.map((day) => longDayNames[day]).join(' or ');
  if (unit === 'week' && days?.length) return `a ${names(days)}`;
  if (monthMode === 'lastDay') return 'the last day of the month';
  if (monthMode === 'weekday') return `a ${monthWeeks[(weekOfMonth ?? 1) - 1]} ${names([weekday ?? 0])}`;
  return `the ${ordinalText(dayOfMonth ?? 1)}`;
}

/**
 * A day within a sentence: "today", "tomorrow" or its date, with the year unless it is the current one. With `asDate`
 * it is always the date.
 */
export function pickerDayText(day: DayKey, asDate = false): string {
  const today = todayKey();
  if (!asDate && day === today) return 'today';
  if (!asDate && day === addDays(today, 1)) return 'tomorrow';
  const year = day.slice(0, 4);
  return shortDayLabel(day) + (year === today.slice(0, 4) ? '' : ` ${year}`);
}
