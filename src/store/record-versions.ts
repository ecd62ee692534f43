import type { IsoTime } from '#foundation/basic-types.ts';
import { recordById } from '#foundation/records.ts';
import {
  addHistoryEntries,
  fieldChanges,
  type HistoryChange,
  type HistoryKind,
} from '#plan/changes/history.ts';
import { changesOfList } from '#plan/changes/record-changes.ts';
import type { ActorRef, HistoryEntry } from '#plan/document/history-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { type StampedCollection, untimedTaskFields } from '#plan/document/stamped-collections.ts';
import { stampAfter } from '#plan/document/stamps.ts';
import { recordStamp } from '#plan/sync/merge-records.ts';
import { ownRecord } from './own-records.ts';
import { noList, type PlanPicture } from './plan-picture.ts';

type Fields = Record<string, unknown>;
type Tombs = Record<string, IsoTime>;

/** A record before and after a commit: without `before` it was added, without `after` it was removed. */
export interface RecordVersions {
  id: string;
  /** What it was. */
  before?: Fields;
  /** What it is now. */
  after?: Fields;
}

/** What has changed in a collection since the last commit. */
export function versionsIn(last: PlanPicture, plan: PlanDocument, key: keyof PlanDocument): RecordVersions[] {
  const was = last.get(key);
  const { by, records } = was?.by ? was : noList;
  return changesOfList(by, records, (plan[key] ?? []) as unknown as object[]).map(({ id, was, is }) => ({
    id,
    ...(was && { before: was as Fields }),
    // A record that comes back can be the one that was removed, and is stamped anew.
    ...(is && { after: ownRecord(plan, is) as Fields }),
  }));
}

/**
 * Stamps a record that was added, or changed in a way that counts. `doneAt` is when its fields were changed, which can
 * be earlier than `now`.
 */
export function stampRecord(
  { key, unsigned, stamps }: StampedCollection,
  versions: RecordVersions,
  now: IsoTime,
  tombs: Tombs = {},
  doneAt = now,
): void {
  const { id, before, after } = versions;
  followStamp(versions, 'updatedAt', tombs);
  if (!after || !stamps || (before && signature(before, unsigned) === signature(after, unsigned))) return;
  const stamp = stampAfter(before ? recordStamp(before) : tombs[id], now);
  // A restored record keeps its own stamp if that is later than the tomb that was removed.
  if (before || !(String(after.updatedAt ?? '') > stamp)) after.updatedAt = stamp;
  if (key === 'tasks' && before) stampFields(before, after, doneAt);
}

/**
 * Operations that stamp a record themselves don't look at what it replaces. This moves their stamp after the replaced
 * one.
 */
function followStamp({ id, before, after }: RecordVersions, field: string, tombs: Tombs): void {
  const written = after?.[field];
  if (!after || typeof written !== 'string' || written === before?.[field]) return;
  after[field] = stampAfter(before ? before[field] : tombs[id], written);
}

/**
 * The collections that commits neither stamp nor leave tombs for, each with the field in which operations write the
 * stamp.
 */
export const selfStampedCollections = [
  ['events', 'syncedAt'],
  ['habitEntries', 'markedAt'],
] as const;

/** Makes sure that the stamp or tomb that an operation wrote is later than the stamp or tomb that it replaces. */
export function followOwnStamp(versions: RecordVersions, field: string, tombs: Tombs = {}): void {
  const { id, before, after } = versions;
  const tomb = tombs[id];
  if (!after && tomb) tombs[id] = stampAfter(before?.[field], tomb);
  followStamp(versions, field, tombs);
}

/** The text by which a record is compared: all its fields except those that don't count as a change. */
function signature(record: Fields, unsigned: ReadonlySet<string>): string {
  const signed: Fields = {};
  for (const field in record) if (!unsigned.has(field)) signed[field] = record[field];
  return JSON.stringify(signed);
}

function stampFields(before: Fields, task: Fields, now: IsoTime): void {
  const stamps: Record<string, IsoTime> = {};
  const old = (before.fieldAt ?? {}) as Record<string, IsoTime>;
  for (const field of new Set([...Object.keys(before), ...Object.keys(task)])) {
    if (untimedTaskFields.has(field)) continue;
    if (JSON.stringify(before[field] ?? null) !== JSON.stringify(task[field] ?? null))
      stamps[field] = stampAfter(old[field], now);
  }
  if (Object.keys(stamps).length > 0) task.fieldAt = { ...(task.fieldAt as object), ...stamps };
}

/** The kinds of record that carry their own history, with their collections. */
export const historyKinds = [
  ['task', 'tasks'],
  ['note', 'notes'],
  ['goal', 'goals'],
  ['habit', 'habits'],
] as const;

/** Writes what happened to a record into its history. */
export function writeHistory(
  plan: PlanDocument,
  kind: HistoryKind,
  { before, after }: RecordVersions,
  actor: ActorRef,
  now: IsoTime,
): void {
  if (!after) return;
  const history = after.history as HistoryEntry[] | undefined;
  // A record that arrives with a history was made on another device.
  if (!before && history?.length) return;
  const changes = before ? fieldChanges(kind, before, after, plan) : [creation(plan, kind, after)];
  if (changes.length > 0) after.history = addHistoryEntries(history, changes, actor, now);
}

function creation(plan: PlanDocument, kind: HistoryKind, record: Fields): HistoryChange {
  const list = kind === 'task' ? recordById(plan.lists, record.listId as string) : undefined;
  return { what: '', how: 'created', ...(list && { to: list.name }) };
}
