import type { ClockTime, DayKey, Weekday } from '#foundation/basic-types.ts';
import { addDays, keyOfUtcDate, todayKey, utcDateOfKey, weekdayOf } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import { sourceById } from '#plan/calendar/calendar-sources.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { RepeatRule } from '#plan/document/task-types.ts';
import { normalizeTag } from '#plan/tasks/tag-paths.ts';

// What the Assistant sends comes from outside, so every value is checked. An invalid one counts as absent.

const longestId = 64;
const longestCalendarId = 300;

/** A text without the spaces around it; undefined when it is empty or too long. */
export function cleanText(value: unknown, most: number): string | undefined {
  const text = typeof value === 'string' ? value.trim() : '';
  return text && text.length <= most ? text : undefined;
}

/** A number within a range, which may be written as text. */
export function numberOf(value: unknown, least: number, most: number): number | undefined {
  const isWritten = typeof value === 'string' && value.trim() !== '';
  const number = typeof value === 'number' || isWritten ? Number(value) : Number.NaN;
  return number >= least && number <= most ? number : undefined;
}

/** A number within a range, rounded to a whole one. */
export function numberInRange(value: unknown, least: number, most: number): number | undefined {
  const number = numberOf(value, least, most);
  return number === undefined ? undefined : Math.round(number);
}

/** A day that exists. */
export function dayText(value: unknown): DayKey | undefined {
  const text = cleanText(value, 10);
  if (!text || !/^\d{4}-\d{2}-\d{2}$/.test(text)) return undefined;
  const date = utcDateOfKey(text);
  return !Number.isNaN(date.getTime()) && keyOfUtcDate(date) === text ? text : undefined;
}

export function timeText(value: unknown): ClockTime | undefined {
  return typeof value === 'string' && /^([01]\d|2[0-3]):[0-5]\d$/.test(value) ? value : undefined;
}

const isWeekday = (day: number | undefined): day is Weekday => Number.isInteger(day);

/** The weekdays in a list, sorted and each only once; empty when there is no list. */
export function weekdayList(value: unknown): Weekday[] {
  const days = Array.isArray(value) ? value.map((day) => numberOf(day, 0, 6)) : [];
  return [...new Set(days.filter(isWeekday))].sort();
}

/** How something repeats. */
export function readRepeat(value: unknown): RepeatRule | undefined {
  if (typeof value !== 'object' || value === null) return undefined;
  const { every, unit, n, days } = value as Record<string, unknown>;
  const asked = typeof every === 'string' ? every : unit;
  const known = (['day', 'week', 'month', 'year'] as const).find((each) => each === asked);
  if (!known) return undefined;
  const weekdays = known === 'week' ? weekdayList(days) : [];
  return {
    unit: known,
    n: numberInRange(n, 1, 365) ?? 1,
    from: 'scheduled',
    ...(weekdays.length > 0 && { days: weekdays }),
  };
}

/** The first day, from `start` on, of a weekly rule with weekdays. Any other rule begins at once. */
export function nextMatchingDay(
  { unit, days }: Pick<RepeatRule, 'unit' | 'days'>,
  start: DayKey = todayKey(),
): DayKey {
  if (unit !== 'week' || !days?.length) return start;
  const week = Array.from({ length: 7 }, (_, index) => addDays(start, index));
  return week.find((day) => days.includes(weekdayOf(day))) ?? start;
}

/** The id of an existing record. */
export function idOf(
  records: readonly { readonly id: string }[] | undefined,
  value: unknown,
  most: number = longestId,
): string | undefined {
  return recordById(records, cleanText(value, most))?.id;
}

/** The id of a calendar in which events can be made and changed. */
export function writableCalendarId(plan: PlanDocument, value: unknown): string | undefined {
  const source = sourceById(plan, cleanText(value, longestCalendarId));
  return source?.local || source?.writable ? source.id : undefined;
}

/** The ids of existing pillars, the leading one first. */
export function pillarList(plan: PlanDocument, value: unknown, lead?: string): string[] {
  const named = Array.isArray(value) ? value.map((id) => idOf(plan.pillars, id)) : [];
  return [...new Set([lead, ...named])].filter((id) => id !== undefined);
}

export function tagList(value: unknown): string[] {
  const tags = Array.isArray(value) ? value.filter((tag) => typeof tag === 'string').map(normalizeTag) : [];
  return [...new Set(tags)].filter((tag) => tag !== null);
}

/** The name in an "@name", if a proposal of the same answer has that name and makes a record of the given kind. */
export function siblingRef(
  kinds: ReadonlyMap<string, string>,
  value: unknown,
  kind: string,
): string | undefined {
  const name = typeof value === 'string' && value.startsWith('@') ? value.slice(1) : '';
  return name && kinds.get(name) === kind ? name : undefined;
}
