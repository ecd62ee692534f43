import type { ClockTime, DayKey } from '#foundation/basic-types.ts';
import { clockText, longDayOrYear } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import { addMinutesToClock } from '#plan/calendar/event-form.ts';
import { minutesBetween } from '#plan/calendar/event-timing.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { pillarIdsOf } from '#plan/links/record-links.ts';
import { cleanText, idOf, numberInRange, pillarList, timeText } from './proposal-fields.ts';
import type { RawProposal } from './proposals.ts';

/** Something that can be changed in a record. */
export interface ChangeableField {
  /** The name of the field in an answer of the Assistant. */
  asked: string;
  /** The name of the field in a change, if that is a different one. */
  field?: string;
  label: string;
  /** The current value. */
  now: unknown;
  /**
   * Reads the new value from what an answer gives for this field and for the others. Undefined means that there is no
   * valid value, and null that the value is to be removed.
   */
  read(value: unknown, asked: RawProposal): unknown;
  /** Writes an old or a new value in words. */
  words?(value: unknown): string;
  /** A line that describes the whole change, in place of the old and the new value. */
  line?: string;
}

type Read = ChangeableField['read'];

/** Writes a value that needs no special words. */
export function plainWords(value: unknown): string {
  if (typeof value === 'boolean') return value ? 'yes' : 'no';
  return value === undefined || value === null || value === '' ? 'none' : String(value);
}

/** Writes a flag. */
export const yesOrNo = (value: unknown): string => (value ? 'Yes' : 'No');

/** Writes a day. */
export const dayWords = (day: unknown): string => (day ? longDayOrYear(day as DayKey) : 'No date');

/** Writes a time of day. */
export const timeWords = (time: unknown): string => clockText(time as ClockTime | null) || 'none';

/** Writes ids as the names of their records. */
export function namesIn(
  records: readonly { id: string; name?: string; title?: string }[] | undefined,
): (ids: unknown) => string {
  return (ids) => {
    const named = [ids].flat().map((id) => recordById(records, id as string | null));
    return named.flatMap((record) => record?.name || record?.title || []).join(', ') || 'none';
  };
}

/** Reads a text that is not too long. */
export const textOf =
  (most: number): Read =>
  (value) =>
    cleanText(value, most);

/** Reads a whole number within a range. */
export const wholeNumber =
  (least: number, most: number): Read =>
  (value) =>
    numberInRange(value, least, most);

/** Reads a flag. */
export const booleanValue: Read = (value) => (typeof value === 'boolean' ? value : undefined);

/** Reads a value that can also be removed. */
export const orNone =
  (read: Read): Read =>
  (value, asked) =>
    value === null ? null : read(value, asked);

/** The pillars of a task or a habit: an answer can give a new main one, or all of them. */
export function pillarFieldsOf(
  plan: PlanDocument,
  record: { pillarId?: string | null; pillarIds?: string[] },
): ChangeableField[] {
  return [
    pillarField(plan, record),
    {
      asked: 'pillarIds',
      label: 'Pillars',
      now: pillarIdsOf(record),
      read: (value, { pillarId }) => {
        if (!Array.isArray(value)) return undefined;
        const ids = pillarList(plan, value, idOf(plan.pillars, pillarId));
        // An answer that only names pillars that don't exist does not ask for no pillar.
        return ids.length || !value.length ? ids : undefined;
      },
      words: namesIn(plan.pillars),
    },
  ];
}

/** The record's pillar, or the main one if it has several. */
export function pillarField(plan: PlanDocument, { pillarId }: { pillarId?: string | null }): ChangeableField {
  return {
    asked: 'pillarId',
    label: 'Pillar',
    now: pillarId,
    read: (value) => idOf(plan.pillars, value),
    words: namesIn(plan.pillars),
  };
}

interface Hours {
  start?: ClockTime | null | undefined;
  end?: ClockTime | null | undefined;
}

const leastMinutes = 15;
const usualMinutes = 60;

/**
 * The new end of something to which an answer gives other hours; undefined when its end stays. An end that is not after
 * the start is ignored. If the start changes without a valid end, the length stays the same when the end `moves` along,
 * or when the old end would not be after the new start.
 */
export function endAsAsked({ start, end }: Hours, asked: RawProposal, moves: boolean): ClockTime | undefined {
  const begins = timeText(asked.start) ?? start;
  if (!begins) return undefined;
  const ends = timeText(asked.end);
  if (ends && ends > begins) return ends;
  if (begins === start || (!moves && end && end > begins)) return undefined;
  const minutes = start && end ? minutesBetween(start, end) : usualMinutes;
  return addMinutesToClock(begins, Math.max(leastMinutes, minutes));
}
