import type { DayKey, Weekday } from '#foundation/basic-types.ts';
import { longDayNames, ordinalText, shortDayNames, todayKey, weekdayOf } from '#foundation/dates.ts';
import type { RepeatRule } from '#plan/document/task-types.ts';
import { monthWeeks } from './repeat-choices.ts';
import {
  anchoredDayOfMonth,
  anchoredWeekOfMonth,
  nextRepeatDate,
  normalizeRepeatRule,
  type RepeatRuleDraft,
  workWeek,
} from './repeat-rules.ts';

/** Weekdays as they are typed in a repeat, Sunday being 0. */
const repeatWeekdayWords: ReadonlyMap<string, Weekday> = new Map(
  [
    ['sun', 'sunday', 'sundays'],
    ['mon', 'monday', 'mondays'],
    ['tue', 'tues', 'tuesday', 'tuesdays'],
    ['wed', 'wednesday', 'wednesdays'],
    ['thu', 'thur', 'thurs', 'thursday', 'thursdays'],
    ['fri', 'friday', 'fridays'],
    ['sat', 'saturday', 'saturdays'],
  ].flatMap((words, weekday) => words.map((word) => [word, weekday] as const)),
);

/** The week of the month that an ordinal stands for, as in "first Monday"; 5 is the last. */
const repeatOrdinalWords: ReadonlyMap<string, number> = new Map([
  ['1st', 1],
  ['first', 1],
  ['2nd', 2],
  ['second', 2],
  ['3rd', 3],
  ['third', 3],
  ['4th', 4],
  ['fourth', 4],
  ['last', 5],
]);

/** Units of a repeat as people type them. */
const repeatUnitWords: ReadonlyMap<string, RepeatRule['unit']> = new Map(
  (['day', 'week', 'month', 'year'] as const).flatMap((unit) => [
    [unit, unit],
    [`${unit}s`, unit],
  ]),
);

const wholePhrases: ReadonlyMap<string, RepeatRuleDraft> = new Map<string, RepeatRuleDraft>([
  ['daily', { unit: 'day' }],
  ['every day', { unit: 'day' }],
  ['weekdays', { unit: 'week', days: [...workWeek] }],
  ['every weekday', { unit: 'week', days: [...workWeek] }],
  ['weekends', { unit: 'week', days: [0, 6] }],
  ['every weekend', { unit: 'week', days: [0, 6] }],
  ['weekly', { unit: 'week' }],
  ['every week', { unit: 'week' }],
  ['monthly', { unit: 'month' }],
  ['every month', { unit: 'month' }],
  ['yearly', { unit: 'year' }],
  ['annually', { unit: 'year' }],
  ['every year', { unit: 'year' }],
]);

const lastDayPhrase =
  /^(?:(?:every )?(?:month )?(?:on )?the last day|(?:every )?last day|(?:every )?end of (?:the )?month)$/;

/** A typed repeat in parts: every `n` units, with the text that names the days in `rest`. */
interface RepeatParts {
  n: number;
  unit?: RepeatRule['unit'] | undefined;
  rest: string;
}

function splitRepeat(text: string): RepeatParts {
  const [, count = '', unitWord = '', days = ''] = /^every (\d+|other) (\w+)(?: on (.+))?$/.exec(text) ?? [];
  const unit = repeatUnitWords.get(unitWord);
  if (unit) return { n: count === 'other' ? 2 : Math.max(1, Number(count)), unit, rest: days };
  const [, single, onDays = ''] = /^every (week|month) on (.+)$/.exec(text) ?? [];
  if (single) return { n: 1, unit: repeatUnitWords.get(single), rest: onDays };
  return { n: 1, rest: text.replace(/^every /, '') };
}

function monthlyRule(n: number, rest: string): RepeatRuleDraft | null {
  const rule = { unit: 'month', n, fixed: true } as const;
  if (rest === 'last day') return { ...rule, monthMode: 'lastDay' };

  const [first = '', second = '', ...more] = rest.split(' ');
  const weekOfMonth = repeatOrdinalWords.get(first);
  const weekday = repeatWeekdayWords.get(second);
  if (weekOfMonth && weekday !== undefined && !more.length) {
    return { ...rule, monthMode: 'weekday', weekOfMonth, weekday };
  }
  const dayOfMonth = Number(/^(\d{1,2})(?:st|nd|rd|th)?$/.exec(rest)?.[1]);
  return dayOfMonth >= 1 && dayOfMonth <= 31 ? { ...rule, monthMode: 'date', dayOfMonth } : null;
}

function weeklyRule(n: number, rest: string): RepeatRuleDraft | null {
  const words = rest.split(/[\s&]+/).filter((word) => word && word !== 'and');
  const days = words.map((word) => repeatWeekdayWords.get(word)).filter((day) => day !== undefined);
  return words.length && days.length === words.length ? { unit: 'week', n, days } : null;
}

function readRule(text: string): RepeatRuleDraft | null {
  const whole = wholePhrases.get(text);
  if (whole) return whole;
  if (lastDayPhrase.test(text)) return monthlyRule(1, 'last day');
  const { n, unit, rest: typedRest } = splitRepeat(text);
  if (unit && !typedRest) return { unit, n };
  const rest = typedRest.replace(/^the /, '');
  return (
    ((!unit || unit === 'month') && monthlyRule(n, rest)) ||
    ((!unit || unit === 'week') && weeklyRule(n, rest)) ||
    null
  );
}

/** Reads a repeat typed in plain words, such as "every other week on mon & thu"; null when the text is not a rule. */
export function parseRepeatRule(
  typed: string,
  today: DayKey = todayKey(),
): Omit<RepeatRule, 'until' | 'count'> | null {
  let text = typed
    .toLowerCase()
    .replace(/[\s.,]+/g, ' ')
    .trim();
  // "Of every month" adds nothing to "the 15th" and is dropped, but "end of the month" needs its month.
  if (!lastDayPhrase.test(text)) text = text.replace(/\b(?:of|in) (?:the|each|every) month\b/, '');
  text = text
    .replace(/\beach\b/g, 'every')
    .replace(/ +/g, ' ')
    .trim();

  const rule = text ? readRule(text) : null;
  if (!rule || !nextRepeatDate(rule, today)) return null;
  const { until, count, ...read } = normalizeRepeatRule(rule);
  return read;
}

function weekdayOfMonthText(week: number, weekday: Weekday): string {
  return `${monthWeeks[week - 1]} ${longDayNames[weekday]}`;
}

/** The day of a monthly rule in words, where the rule or the task's day tells it. */
function monthDayText(rule: RepeatRule, day: DayKey | null): string | undefined {
  if (rule.fixed && rule.monthMode === 'lastDay') return 'last day';
  if (rule.fixed && rule.monthMode === 'weekday' && rule.weekday !== undefined) {
    return weekdayOfMonthText(rule.weekOfMonth ?? 1, rule.weekday);
  }
  if (rule.fixed && rule.dayOfMonth) return ordinalText(rule.dayOfMonth);
  if (!day) return undefined;
  return rule.monthMode === 'weekday'
    ? weekdayOfMonthText(anchoredWeekOfMonth(rule, day), weekdayOf(day))
    : ordinalText(anchoredDayOfMonth(rule, day));
}

function weekdaysText(days: readonly Weekday[]): string {
  return days.length > 2
    ? days.map((day) => shortDayNames[day]).join(', ')
    : days.map((day) => longDayNames[day]).join(' and ');
}

function scheduleText(rule: RepeatRule, day: DayKey | null): string {
  const { unit, n, days } = rule;
  const every = n === 1 ? `Every ${unit}` : `Every ${n} ${unit}s`;
  if (unit === 'week' && days) {
    if (n > 1) return `${every} on ${weekdaysText(days)}`;
    return days.join() === workWeek.join() ? 'Every weekday' : `Every ${weekdaysText(days)}`;
  }
  const onDay = unit === 'month' && monthDayText(rule, day);
  return onDay ? `${every} on the ${onDay}` : every;
}

/** A rule as a sentence; a rule that follows its task names the task's day. */
export function describeRepeatRule(rule: RepeatRuleDraft, day: DayKey | null = null): string {
  const normal = normalizeRepeatRule(rule);
  const counted = normal.from === 'completed' ? ', counted from when it is done' : '';
  const times = normal.count ? `, ${normal.count} times` : '';
  return scheduleText(normal, day) + counted + (normal.until ? `, until ${normal.until}` : times);
}

const unitBadges: Readonly<Record<RepeatRule['unit'], string>> = {
  day: 'd',
  week: 'w',
  month: 'mo',
  year: 'y',
};

/** A rule in short form, for a chip: ↻ w, ↻ 2w */
export function repeatBadge({ unit, n }: Pick<RepeatRule, 'unit' | 'n'>): string {
  return `↻ ${n > 1 ? n : ''}${unitBadges[unit]}`;
}
