import type { DayKey, Weekday } from '#foundation/basic-types.ts';
import {
  everyWeekday,
  longDayNames,
  ordinalText,
  shortDayNames,
  todayKey,
  weekdayOf,
} from '#foundation/dates.ts';
import type { RepeatRule } from '#plan/document/task-types.ts';
import { plainWord, weekdayOfWord } from '#plan/typing/phrase-words.ts';
import { monthWeeks } from './repeat-choices.ts';
import {
  anchoredDayOfMonth,
  anchoredWeekOfMonth,
  nextRepeatDate,
  normalizeRepeatRule,
  type RepeatRuleDraft,
  workWeek,
} from './repeat-rules.ts';

/** Words that stand for a whole rule. */
export const singleRepeatWords: ReadonlyMap<string, string> = new Map([
  ['daily', 'every day'],
  ['weekly', 'every week'],
  ['biweekly', 'every 2 weeks'],
  ['fortnightly', 'every 2 weeks'],
  ['monthly', 'every month'],
  ['quarterly', 'every 3 months'],
  ['yearly', 'every year'],
  ['annually', 'every year'],
  ['weekdays', 'every weekday'],
  ['weekends', 'every weekend'],
]);

/** The week of the month that a word stands for; 5 is the last one. There is no fifth: most months don't have it. */
function weekOfMonthOf(word: string): number {
  return (
    Number(/^[1-4](?=st|nd|rd|th)/.exec(word)?.[0]) || (monthWeeks as readonly string[]).indexOf(word) + 1
  );
}

function monthlyRule(n: number, days: string): RepeatRuleDraft | null {
  const rule = { unit: 'month', n, fixed: true } as const;
  if (days === 'last day') return { ...rule, monthMode: 'lastDay' };

  const [, week = '', name = ''] = /^(\S+) (\S+)$/.exec(days) ?? [];
  const weekOfMonth = weekOfMonthOf(week);
  const weekday = weekdayOfWord(name);
  if (weekOfMonth && weekday !== undefined) return { ...rule, monthMode: 'weekday', weekOfMonth, weekday };

  const dayOfMonth = Number(/^(\d{1,2})(?:st|nd|rd|th)?$/.exec(days)?.[1]);
  return dayOfMonth >= 1 && dayOfMonth <= 31 ? { ...rule, monthMode: 'date', dayOfMonth } : null;
}

/** The weekdays of "mon", or of "mon-fri". */
function readWeekdays(text: string): Weekday[] | null {
  const [first, last = first, ...more] = text.split('-').map(weekdayOfWord);
  if (first === undefined || last === undefined || more.length) return null;
  return everyWeekday.filter((day) => (day - first + 7) % 7 <= (last - first + 7) % 7);
}

function weeklyRule(n: number, days: string): RepeatRuleDraft | null {
  const named = days
    .replace(/ ?[-–] ?| (?:to|through|thru) /g, '-')
    .split(/ and (?:on )?| ?[&+/] ?| /)
    .map(readWeekdays);
  return named.includes(null) ? null : { unit: 'week', n, days: named.flatMap((some) => some ?? []) };
}

const countPattern = String.raw`(?:(\d+(?:st|nd|rd|th)?|other|second|third|fourth) )?(day|week|month|year)s?`;
const countedFirst = new RegExp(`^every ${countPattern}(?: on)?(?: (.+))?$`);
const countedLast = new RegExp(`^(.+?)(?: of| in)? every ${countPattern}$`);

/** A typed repeat in parts: every `n` units, and the text that names the days. */
interface RepeatParts {
  n: number;
  unit?: RepeatRule['unit'];
  days: string;
}

function splitRepeat(text: string): RepeatParts {
  const [, firstCount, firstUnit, daysAfter = ''] = countedFirst.exec(text) ?? [];
  const [, daysBefore = '', lastCount, lastUnit] = (!firstUnit && countedLast.exec(text)) || [];
  const unit = firstUnit ?? lastUnit;
  const count = firstCount ?? lastCount ?? '1';
  if (unit) {
    const n = count === 'other' ? 2 : weekOfMonthOf(count) || Math.max(1, Number.parseInt(count, 10));
    return { n, unit: unit as RepeatRule['unit'], days: daysAfter || daysBefore };
  }
  const [, other] = /^every other (.+)$/.exec(text) ?? [];
  if (other) return { n: 2, unit: 'week', days: other };
  return { n: 1, days: text.replace(/^every /, '') };
}

function readRule(text: string): RepeatRuleDraft | null {
  const { n, unit, days: typed } = splitRepeat(text);
  if (unit && !typed) return { unit, n };
  const days = typed.replace(/^(?:every |on )?(?:the )?/, '');
  return (
    ((!unit || unit === 'month') && monthlyRule(n, days)) ||
    ((!unit || unit === 'week') && weeklyRule(n, days)) ||
    null
  );
}

/** A typed repeat in the few words that `readRule` knows. */
function plainRepeat(typed: string): string {
  const text = typed
    .split(/[\s.,]+/)
    .map(plainWord)
    .join(' ')
    .trim()
    .replace(/^on /, '');
  // "The 10th monthly"
  const often = / (\w+ly)$/.exec(text)?.[1] ?? '';
  const spelled = singleRepeatWords.get(often);
  const inFull = spelled ? text.slice(0, -often.length) + spelled : (singleRepeatWords.get(text) ?? text);
  return inFull
    .replace(/\beach\b/g, 'every')
    .replace(/\b(?:every )?alternate\b/, 'every other')
    .replace(/^once (?:a|per|every)\b/, 'every')
    .replace(/^every weekday$/, 'mon-fri')
    .replace(/^every weekend$/, 'sat-sun')
    .replace(/\bevery quarter\b/, 'every 3 months')
    .replace(/\bevery fortnight\b/, 'every 2 weeks')
    .replace(/\bend of (?:the |every )?month$/, 'last day')
    .replace(/ (?:of|in) (?:the )?month$/, ' of every month');
}

/** Reads a repeat typed in plain words, such as "every other week on mon & thu"; null when the text is not a rule. */
export function parseRepeatRule(
  typed: string,
  today: DayKey = todayKey(),
): Omit<RepeatRule, 'until' | 'count'> | null {
  const rule = readRule(plainRepeat(typed));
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

const unitBadges: Readonly<Record<RepeatRule['unit'], readonly [one: string, several: string]>> = {
  day: ['daily', 'd'],
  week: ['weekly', 'w'],
  month: ['monthly', 'mo'],
  year: ['yearly', 'y'],
};

/** A rule in short form, for a chip: ↻ weekly, ↻ 2w */
export function repeatBadge({ unit, n, days }: Pick<RepeatRule, 'unit' | 'n' | 'days'>): string {
  const [one, several] = unitBadges[unit];
  if (n === 1 && days?.join() === workWeek.join()) return '↻ weekdays';
  return `↻ ${n > 1 ? n + several : one}`;
}
