import type { DayKey } from '#foundation/basic-types.ts';
import {
  addDays,
  dayNumber,
  longDayNames,
  longDayOrYear,
  monthName,
  ordinalText,
  weekdayOf,
} from '#foundation/dates.ts';
import type { RepeatRule } from '#plan/document/task-types.ts';

// A repeating event carries its rule as lines of the iCalendar format: "RRULE:FREQ=WEEKLY;BYDAY=MO,TH". Lines that
// are no rule, such as exceptions, go along untouched.

/** The weekdays as they are named in such a line, beginning with Sunday. */
export const rruleDays: readonly string[] = ['SU', 'MO', 'TU', 'WE', 'TH', 'FR', 'SA'];

/** The units that an event can repeat in. */
export type RepeatUnit = 'DAILY' | 'WEEKLY' | 'MONTHLY' | 'YEARLY';

/**
 * A choice in the repeat menu. "" means that the event does not repeat, and "CUSTOM" that the other fields say how it
 * does. "KEEP" means that the form can't show the rule, which stays as it is.
 */
export type RepeatChoice =
  | ''
  | 'DAILY'
  | 'WEEKLY'
  | 'WEEKDAYS'
  | 'MONTHLY'
  | 'MONTHLY_NTH'
  | 'MONTHLY_LAST'
  | 'YEARLY'
  | 'CUSTOM'
  | 'KEEP';

/** How an event repeats, as its editor shows it. */
export interface RepeatForm {
  freq: RepeatChoice;
  interval: number;
  unit: RepeatUnit;
  byDay: string[];
  /** The weekday on which the weeks of the rule begin; missing when the rule does not name it. */
  weekStart?: string;
  /**
   * Whether a monthly event falls on the same day of the month, or on the same weekday, counted from the start or the
   * end of the month.
   */
  monthMode: 'day' | 'nth' | 'last';
  endsKind: 'never' | 'on' | 'after';
  /** The last day; empty when there is none. */
  until: DayKey | '';
  count: number;
  /** All lines as they were read, for "KEEP". */
  keptRule: string[];
  /** The lines that are not rules. */
  extraLines: string[];
}

const rulePrefix = 'RRULE:';
const workDays = 'MO,TU,WE,TH,FR';
const readKeys: readonly string[] = ['FREQ', 'INTERVAL', 'BYDAY', 'BYMONTHDAY', 'COUNT', 'UNTIL', 'WKST'];
const units: readonly RepeatUnit[] = ['DAILY', 'WEEKLY', 'MONTHLY', 'YEARLY'];

/** A part of a rule, such as FREQ=WEEKLY. */
export type RulePart = readonly [key: string, value: string];

function isRule(line: string): boolean {
  return line.startsWith(rulePrefix);
}

function partsOf(line: string): RulePart[] {
  return line
    .slice(rulePrefix.length)
    .split(';')
    .map((part) => {
      const [key = '', ...value] = part.split('=');
      return [key, value.join('=')];
    });
}

function writeRule(parts: readonly RulePart[]): string {
  return rulePrefix + parts.map(([key, value]) => `${key}=${value}`).join(';');
}

/** The weekday of a day, as rules write it. */
export function dayCode(day: DayKey): string {
  return rruleDays[weekdayOf(day)] ?? '';
}

function weekOfMonth(day: DayKey): number {
  return Math.ceil(dayNumber(day) / 7);
}

/** The weekday of a day as a monthly rule names it, counted from the start of the month: 2TU for the second Tuesday. */
export function monthlyWeekday(day: DayKey): string {
  return weekOfMonth(day) + dayCode(day);
}

/** Whether a day is the last of its weekday in the month. */
export function isInLastWeek(day: DayKey): boolean {
  return addDays(day, 7).slice(0, 7) !== day.slice(0, 7);
}

function dayOfUntil(until: string): DayKey {
  return `${until.slice(0, 4)}-${until.slice(4, 6)}-${until.slice(6, 8)}`;
}

function writeUntil(day: DayKey, allDay: boolean): string {
  return day.replaceAll('-', '') + (allDay ? '' : 'T235959Z');
}

/** The repeat fields of an event that does not repeat. */
export function defaultRepeatForm(day: DayKey): RepeatForm {
  return {
    freq: '',
    interval: 1,
    unit: 'WEEKLY',
    byDay: [dayCode(day)],
    monthMode: 'day',
    endsKind: 'never',
    until: '',
    count: 13,
    keptRule: [],
    extraLines: [],
  };
}

/** How a monthly rule determines its day; undefined when the form can't show that. */
function readMonthMode(rule: ReadonlyMap<string, string>, day: DayKey): RepeatForm['monthMode'] | undefined {
  const byDay = rule.get('BYDAY');
  const monthDay = rule.get('BYMONTHDAY');
  if (byDay === undefined) {
    return monthDay === undefined || Number(monthDay) === dayNumber(day) ? 'day' : undefined;
  }
  if (monthDay !== undefined) return undefined;
  if (byDay === `-1${dayCode(day)}`) return isInLastWeek(day) ? 'last' : undefined;
  return byDay === weekOfMonth(day) + dayCode(day) ? 'nth' : undefined;
}

const monthChoices: Readonly<Record<RepeatForm['monthMode'], RepeatChoice>> = {
  day: 'MONTHLY',
  nth: 'MONTHLY_NTH',
  last: 'MONTHLY_LAST',
};

function choiceOf({ unit, byDay, monthMode }: RepeatForm, day: DayKey): RepeatChoice {
  if (unit === 'MONTHLY') return monthChoices[monthMode];
  if (unit !== 'WEEKLY') return unit;
  const days = byDay.join();
  if (days === workDays) return 'WEEKDAYS';
  return days === dayCode(day) ? 'WEEKLY' : 'CUSTOM';
}

/** The only rule of an event as form fields; undefined when they can't hold everything that the rule says. */
function readRule(rule: ReadonlyMap<string, string>, day: DayKey): RepeatForm | undefined {
  const unit = units.find((known) => known === rule.get('FREQ'));
  if (!unit || [...rule.keys()].some((key) => !readKeys.includes(key))) return undefined;
  const form: RepeatForm = { ...defaultRepeatForm(day), unit, interval: Number(rule.get('INTERVAL')) || 1 };
  if (unit === 'MONTHLY') {
    const monthMode = readMonthMode(rule, day);
    if (!monthMode) return undefined;
    form.monthMode = monthMode;
  } else if (rule.has('BYMONTHDAY') || (unit !== 'WEEKLY' && rule.has('BYDAY'))) {
    return undefined;
  }
  if (unit === 'WEEKLY') form.byDay = rule.get('BYDAY')?.split(',') ?? form.byDay;
  if (form.byDay.some((code) => !rruleDays.includes(code))) return undefined;
  const weekStart = rule.get('WKST');
  if (weekStart) form.weekStart = weekStart;

  const until = rule.get('UNTIL');
  if (until !== undefined) Object.assign(form, { endsKind: 'on', until: dayOfUntil(until) });
  else if (rule.has('COUNT')) form.endsKind = 'after';
  form.count = Number(rule.get('COUNT')) || form.count;
  form.freq = form.interval === 1 ? choiceOf(form, day) : 'CUSTOM';
  return form;
}

/** The repeat fields for an event's lines; a rule that they cannot show is kept as it is. */
export function parseRepeatForm(lines: readonly string[] | null | undefined, day: DayKey): RepeatForm {
  const all = [...(lines ?? [])];
  const [rule, another] = all.filter(isRule);
  if (rule === undefined) return defaultRepeatForm(day);
  const form = another === undefined ? readRule(new Map(partsOf(rule)), day) : undefined;
  if (!form) return { ...defaultRepeatForm(day), freq: 'KEEP', keptRule: all };
  return { ...form, extraLines: all.filter((line) => !isRule(line)) };
}

/** What each choice of the menu means in the fields of a custom rule. */
function customFields(
  form: RepeatForm,
  day: DayKey,
): Pick<RepeatForm, 'unit' | 'byDay' | 'monthMode' | 'interval'> {
  const base = { byDay: [dayCode(day)], monthMode: 'day' as const, interval: 1 };
  switch (form.freq) {
    case 'DAILY':
    case 'WEEKLY':
    case 'MONTHLY':
    case 'YEARLY':
      return { ...base, unit: form.freq };
    case 'WEEKDAYS':
      return { ...base, unit: 'WEEKLY', byDay: workDays.split(',') };
    case 'MONTHLY_NTH':
      return { ...base, unit: 'MONTHLY', monthMode: 'nth' };
    case 'MONTHLY_LAST':
      return { ...base, unit: 'MONTHLY', monthMode: 'last' };
    default: {
      const chosen = rruleDays.filter((code) => form.byDay.includes(code));
      const monthMode = form.monthMode === 'last' && !isInLastWeek(day) ? 'nth' : form.monthMode;
      return {
        unit: form.unit,
        byDay: chosen.length ? chosen : base.byDay,
        monthMode,
        interval: Math.max(1, form.interval),
      };
    }
  }
}

/** The lines that an event with these repeat fields carries, or none when it does not repeat. */
export function buildRepeatLines(
  form: RepeatForm & { startDate: DayKey; allDay: boolean },
): string[] | undefined {
  if (!form.freq) return undefined;
  if (form.freq === 'KEEP') return form.keptRule;
  const day = form.startDate;
  const { unit, byDay, monthMode, interval } = customFields(form, day);
  const parts: RulePart[] = [['FREQ', unit]];
  if (interval > 1) parts.push(['INTERVAL', String(interval)]);
  if (unit === 'WEEKLY') parts.push(['BYDAY', byDay.join()]);
  if (unit === 'WEEKLY' && form.weekStart) parts.push(['WKST', form.weekStart]);
  if (unit === 'MONTHLY' && monthMode === 'day') parts.push(['BYMONTHDAY', String(dayNumber(day))]);
  if (unit === 'MONTHLY' && monthMode !== 'day') {
    parts.push(['BYDAY', (monthMode === 'last' ? '-1' : weekOfMonth(day)) + dayCode(day)]);
  }
  if (form.endsKind === 'on' && form.until) parts.push(['UNTIL', writeUntil(form.until, form.allDay)]);
  if (form.endsKind === 'after' && form.count > 0) parts.push(['COUNT', String(form.count)]);
  return [writeRule(parts), ...form.extraLines];
}

/** The same repeat as a custom rule, whose parts can be changed one by one. */
export function asCustomRepeat(form: RepeatForm, day: DayKey): RepeatForm {
  return { ...form, ...customFields(form, day), freq: 'CUSTOM' };
}

const ordinalWords: readonly string[] = ['first', 'second', 'third', 'fourth', 'fifth'];

function weekdayName(code: string): string {
  return longDayNames[rruleDays.indexOf(code)] ?? code;
}

function ordinalWord(ordinal: number): string {
  if (ordinal === -1) return 'last';
  const word = ordinalWords[Math.abs(ordinal) - 1] ?? ordinalText(Math.abs(ordinal));
  return ordinal < 0 ? `${word} to last` : word;
}

function placeInMonth(rule: ReadonlyMap<string, string>, day: DayKey): string {
  const [entry = ''] = rule.get('BYDAY')?.split(',') ?? [];
  const [, ordinal, code] = /^(-?\d)?([A-Z]{2})$/.exec(entry) ?? [];
  const monthDay = rule.get('BYMONTHDAY') ?? dayNumber(day);
  if (!code) return monthDay === '-1' ? 'on the last day' : `on day ${monthDay}`;
  return `on the ${ordinalWord(ordinal ? Number(ordinal) : weekOfMonth(day))} ${weekdayName(code)}`;
}

function describeRule(rule: ReadonlyMap<string, string>, day: DayKey): string | undefined {
  const n = Number(rule.get('INTERVAL')) || 1;
  const often = (once: string, unit: string) => (n === 1 ? once : `Every ${n} ${unit}`);
  switch (rule.get('FREQ')) {
    case 'DAILY':
      return often('Daily', 'days');
    case 'WEEKLY': {
      const days = rule.get('BYDAY') ?? dayCode(day);
      if (n === 1 && days === workDays) return 'Every weekday (Monday to Friday)';
      return `${often('Weekly', 'weeks')} on ${days.split(',').map(weekdayName).join(', ')}`;
    }
    case 'MONTHLY':
      return `${often('Monthly', 'months')} ${placeInMonth(rule, day)}`;
    case 'YEARLY':
      return `${often('Annually', 'years')} on ${monthName(day).slice(0, 3)} ${ordinalText(dayNumber(day))}`;
    default:
      return undefined;
  }
}

/** How an event repeats, in a sentence; nothing for one that does not. */
export function rruleSummary(lines: readonly string[] | null | undefined, day: DayKey): string {
  const line = lines?.find(isRule);
  if (!line) return '';
  const rule = new Map(partsOf(line));
  const sentence = describeRule(rule, day);
  if (!sentence) return 'Repeats';
  const until = rule.get('UNTIL');
  if (until) return `${sentence}, until ${longDayOrYear(dayOfUntil(until))}`;
  return rule.has('COUNT') ? `${sentence}, ${rule.get('COUNT')} times` : sentence;
}

/** The lines after changing the parts of their rules. */
export function mapRules(lines: readonly string[], change: (parts: RulePart[]) => RulePart[]): string[] {
  return lines.map((line) => (isRule(line) ? writeRule(change(partsOf(line))) : line));
}

/** The lines of a series, changed so that it ends before a day. */
export function endRuleBefore(lines: readonly string[], day: DayKey, allDay: boolean): string[] {
  return mapRules(lines, (parts) => [
    ...parts.filter(([key]) => key !== 'UNTIL' && key !== 'COUNT'),
    ['UNTIL', writeUntil(addDays(day, -1), allDay)],
  ]);
}

/** The lines of a series without the number of times that it happens. */
export function withoutCount(lines: readonly string[]): string[] {
  return mapRules(lines, (parts) => parts.filter(([key]) => key !== 'COUNT'));
}

const unitsOfRules: Readonly<Record<RepeatRule['unit'], RepeatUnit>> = {
  day: 'DAILY',
  week: 'WEEKLY',
  month: 'MONTHLY',
  year: 'YEARLY',
};

/** On which days of its unit a rule falls, if it names them itself. */
function rulePlace({
  unit,
  days,
  fixed,
  monthMode,
  weekOfMonth = 1,
  weekday = 0,
  dayOfMonth,
}: RepeatRule): RulePart[] {
  if (unit === 'week' && days?.length) return [['BYDAY', days.map((day) => rruleDays[day]).join()]];
  if (unit !== 'month' || !fixed) return [];
  if (monthMode === 'weekday')
    return [['BYDAY', `${weekOfMonth < 5 ? weekOfMonth : -1}${rruleDays[weekday]}`]];
  return [['BYMONTHDAY', String(monthMode === 'lastDay' ? -1 : (dayOfMonth ?? 1))]];
}

/** The repeat rule of a task as the lines of an event. The event itself determines where it begins. */
export function repeatRuleToRrule(rule: RepeatRule, allDay = false): string[] {
  const unit: RepeatUnit | undefined = unitsOfRules[rule.unit];
  if (!unit) return [];
  const parts: RulePart[] = [['FREQ', unit]];
  if (rule.n > 1) parts.push(['INTERVAL', String(rule.n)]);
  parts.push(...rulePlace(rule));
  if (rule.until) parts.push(['UNTIL', writeUntil(rule.until, allDay)]);
  else if (rule.count) parts.push(['COUNT', String(rule.count)]);
  return [writeRule(parts)];
}
