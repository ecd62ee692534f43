import type { DayKey } from '#foundation/basic-types.ts';

/** Makes a new id with a prefix that tells the kind of record. */
export type IdMaker = (prefix: string) => string;

/** A random id: the prefix, a hyphen and seven characters. */
export function randomId(prefix: string): string {
  return `${prefix}-${Math.random().toString(36).slice(2, 9)}`;
}

let made = 0;

/** An id for a record that the upgrade makes; two made in the same millisecond differ. */
export function migrationId(prefix: string): string {
  made += 1;
  return `${prefix}-${Date.now().toString(36)}${made.toString(36)}`;
}

function hash(text: string, start: number, factor: number): string {
  let value = start >>> 0;
  for (let index = 0; index < text.length; index += 1) {
    value = Math.imul(value ^ text.charCodeAt(index), factor) >>> 0;
  }
  return value.toString(36);
}

/** The id that every device gives to a record made from the same source text. */
export function stableId(prefix: string, text: string): string {
  const first = hash(text, 2166136261, 16777619);
  const second = hash(text, 16777619 ^ text.length, 1540483477);
  return `${prefix}-${first}${second}`;
}

/** The id of a repeating event's copy on a day. */
export function seriesCopyId(seriesId: string, day: DayKey): string {
  return `${seriesId}_${day.replaceAll('-', '')}`;
}

/** The series and the day that are encoded in a copy's id, or undefined for any other id. */
export function parseSeriesCopyId(id: string): { seriesId: string; day: DayKey } | undefined {
  const parts = /^(.+)_(\d{4})(\d{2})(\d{2})$/s.exec(id);
  if (!parts) return undefined;
  const [, seriesId = '', year, month, day] = parts;
  return { seriesId, day: `${year}-${month}-${day}` };
}
