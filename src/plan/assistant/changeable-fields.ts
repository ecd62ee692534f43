import type { ClockTime, DayKey } from '#foundation/basic-types.ts';
import { clockText, longDateLabel } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import { addMinutesToClock } from '#plan/calendar/event-form.ts';
import { minutesBetween } from '#plan/calendar/event-timing.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { pillarIdsOf } from '#plan/links/record-links.ts';
import { cleanText, idOf, numberInRange, pillarList, timeText } from './proposal-fields.ts';
import type { RawProposal } from './proposals.ts';

/** One thing that can be changed of a record. */
export interface ChangeableField {
  /** What an answer calls it. */
  asked: string;
  /** What a change calls it, where that is something else. */
  field?: string;
  label: string;
  /** What the record says now. */
  now: unknown;
  /**
   * The new value, read from what an answer gives for it and for the rest; undefined when that is none. Null takes the
   * value off.
   */
  read(value: unknown, asked: RawProposal): unknown;
  /** Writes a value that was there or was read. */
  words?(value: unknown): string;
  /** Says by itself what changes. */
  line?: string;
}

type Read = ChangeableField['read'];

/** How a value is written that needs no words of its own. */
export function plainWords(value: unknown): string {
  if (typeof value === 'boolean') return value ? 'yes' : 'no';
  return value === undefined || value === null || value === '' ? 'none' : String(value);
}

/** Writes what is so or not. */
export const yesOrNo = (value: unknown): string => (value ? 'Yes' : 'No');

/** Writes a day. */
export const dayWords = (day: unknown): string => (day ? longDateLabel(day as DayKey) : 'No date');

/** Writes a time of day. */
export const timeWords = (time: unknown): string => clockText(time as ClockTime | null) || 'none';

/** Writes ids by the names of their records. */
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

/** Reads a whole number between two others. */
export const wholeNumber =
  (least: number, most: number): Read =>
  (value) =>
    numberInRange(value, least, most);

/** Reads what is so or not. */
export const flag: Read = (value) => (typeof value === 'boolean' ? value : undefined);

/** Reads a value that can also be taken off. */
export const orNone =
  (read: Read): Read =>
  (value, asked) =>
    value === null ? null : read(value, asked);

/** The pillars of a task or a habit: a new main one, or all of them. */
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
        // Who names pillars that there are not does not ask for none.
        return ids.length || !value.length ? ids : undefined;
      },
      words: namesIn(plan.pillars),
    },
  ];
}

/** The one pillar of a record, or the main one. */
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
 * When something ends that an answer gives other hours. An end before the start is none: it then lasts as long as
 * before, and so it does when it `moves` with its start. Undefined when its end stays.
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
