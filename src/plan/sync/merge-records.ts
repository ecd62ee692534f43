import type { DayKey } from '#foundation/basic-types.ts';
import { mergeCommentLists } from '#plan/changes/comments.ts';
import { historyLimit } from '#plan/changes/history.ts';
import type { MeasureLogEntry, PillarNote } from '#plan/document/goal-types.ts';
import type { Comment, HistoryEntry } from '#plan/document/history-types.ts';
import { seriesCopyId } from '#plan/document/ids.ts';
import type { NotebookSection } from '#plan/document/note-types.ts';
import { googleTaskFields } from '#plan/document/plan-constants.ts';
import type { GtaskGoneEntry } from '#plan/document/task-types.ts';
import { logLimit } from '#plan/goals/measure-log.ts';
import { alike, type Fields, type PlainRecord } from './merge-values.ts';

/** The ids of removed things, with the time of their removal. */
export type Tombs = Readonly<Record<string, string>>;

/** What a merge of two plans is based on, and what it finds on the way. */
export interface MergeNotes {
  /** When both plans were last known to be the same, by this device's clock; empty when never. */
  readonly agreed: string;
  readonly tombs: Tombs;
  /** Duplicate Google tasks: the task that they belong to is linked to another one. */
  readonly copies: GtaskGoneEntry[];
  /** What one side has removed although the other one had changed it. */
  readonly overruled: OverruledRecord[];
}

/** A record that one side has changed, and the other one removed later. */
export interface OverruledRecord {
  readonly key: string;
  /** The record when both sides were the same, if that is known. */
  readonly before?: Readonly<Fields> | undefined;
  readonly record: Readonly<Fields>;
  /** The id of a record that it was removed with, and whose entry in the trash it joins. */
  readonly along?: string;
}

/** A stamp in a form that can be compared: a missing one is earlier than all others. */
export const comparableStamp = (value: unknown): string => (typeof value === 'string' ? value : '');

/** The later of two stamps. */
export const later = (one: string, other: string): string => (one > other ? one : other);

/** When a record was created or last changed. */
export function recordStamp(record: Readonly<Fields>): string {
  return later(comparableStamp(record.updatedAt), comparableStamp(record.createdAt));
}

/** When a record of any kind was created or last changed, including records with other stamps. */
export function lastChange({ markedAt, syncedAt, ...record }: Readonly<Fields>): string {
  return [recordStamp(record), comparableStamp(markedAt), comparableStamp(syncedAt)].reduce(later);
}

/** Whether a thing was removed at or after a moment. */
export function tombstonedSince(id: string, stamp: string, tombs: Tombs): boolean {
  return Object.hasOwn(tombs, id) && comparableStamp(tombs[id]) >= stamp;
}

/** Two copies of one record. The merged one starts as a copy of the winner. */
interface Pair {
  readonly merged: Fields;
  readonly winner: Readonly<PlainRecord>;
  readonly loser: Readonly<PlainRecord>;
  readonly loserIsRemote: boolean;
  readonly notes: MergeNotes;
}

/** Merges two copies of a record that were changed separately. */
export function mergeRecordPair(
  collection: string,
  mine: PlainRecord,
  theirs: PlainRecord,
  notes: MergeNotes,
): PlainRecord {
  if (alike(mine, theirs)) return theirs;
  const changed = comparableStamp(mine.updatedAt);
  const loserIsRemote = changed > notes.agreed && changed > comparableStamp(theirs.updatedAt);
  const [winner, loser] = loserIsRemote ? [mine, theirs] : [theirs, mine];
  const merged = { ...winner };
  const pair: Pair = { merged, winner, loser, loserIsRemote, notes };
  if (collection === 'tasks') {
    linkToOneGoogleTask(pair);
    keepTick(pair);
  }
  linkToGoogleList(collection, pair);
  if (collection === 'tasks') {
    keepPlacesOfOldTasks(pair);
    takeLaterFields(pair);
  }
  // The text may come from one copy, and what is known of it from the other.
  if (!alike(winner.sharedTexts, loser.sharedTexts)) delete merged.sharedTexts;
  joinTalk(pair);
  if (collection === 'goals') joinMeasureLogs(pair);
  if (collection === 'pillars') joinPillarNotes(pair);
  if (collection === 'notepads') joinSections(pair);
  if (collection === 'localSeries') joinSkippedDays(pair);
  return merged;
}

/** Copies the given fields from the loser, if it has them. */
function take({ merged, loser }: Pair, ...fields: string[]): void {
  for (const field of fields) if (field in loser) merged[field] = loser[field];
}

function linkToOneGoogleTask(pair: Pair): void {
  const { winner, loser, notes } = pair;
  if (!loser.gtaskId || loser.gtaskId === winner.gtaskId) return;
  if (!winner.gtaskId) {
    take(pair, ...googleTaskFields);
    return;
  }
  notes.copies.push(...googleTaskCopy(winner, loser));
}

/** The Google task of the losing copy of a task, when the winner is linked to another one. */
export function googleTaskCopy(winner: Readonly<Fields>, loser: Readonly<Fields>): GtaskGoneEntry[] {
  if (!winner.gtaskId || !loser.gtaskId || winner.gtaskId === loser.gtaskId) return [];
  const list = (loser.gtaskList as string | undefined) ?? null;
  const at = new Date().toISOString();
  return [{ id: String(loser.gtaskId), list, at, why: 'copy', task: String(winner.id) }];
}

/** The Google task of a removed task, if the side that removed the task did not know of it yet. */
export function googleTaskOfRemoved({ id, gtaskId, gtaskList }: Readonly<Fields>): GtaskGoneEntry[] {
  if (!gtaskId) return [];
  const list = (gtaskList as string | undefined) ?? null;
  return [{ id: String(gtaskId), list, at: new Date().toISOString(), why: 'deleted', task: String(id) }];
}

/** A task that was done on one side is done, whatever else the other side has changed. */
function keepTick(pair: Pair): void {
  const { merged, winner, loser, notes } = pair;
  if (loser.status !== 'done' || winner.status !== 'open' || comparableStamp(loser.doneAt) <= notes.agreed)
    return;
  merged.status = 'done';
  take(pair, 'doneAt', 'stageId');
}

/** The latest linking to a Google Tasks list, or unlinking from it, counts. */
function linkToGoogleList(collection: string, pair: Pair): void {
  const { merged, winner, loser } = pair;
  const linked = (record: Readonly<Fields>) => comparableStamp(record.gtaskLinkedAt);
  const unlinked = (record: Readonly<Fields>) => comparableStamp(record.gtaskUnlinkedAt);
  if (!winner.gtaskListId && loser.gtaskListId && unlinked(winner) <= linked(loser)) {
    merged.gtaskListId = loser.gtaskListId;
    merged.gtaskSyncedAt = loser.gtaskSyncedAt ?? null;
    take(pair, 'gtaskLinkedAt');
  } else if (winner.gtaskListId && !loser.gtaskListId && unlinked(loser) > linked(winner)) {
    merged.gtaskListId = null;
    merged.gtaskSyncedAt = null;
    take(pair, 'gtaskUnlinkedAt');
  }
  if (collection !== 'tasks') {
    if (linked(loser) > linked(merged)) take(pair, 'gtaskLinkedAt');
    if (unlinked(loser) > unlinked(merged)) take(pair, 'gtaskUnlinkedAt');
  }
  Object.assign(merged, sinceEarlierGoogleSync(merged, loser));
}

/**
 * Makes the next sync with Google start from the earlier sync of the two copies, because it skips whatever is older.
 */
export function sinceEarlierGoogleSync(merged: Fields, loser: Readonly<Fields>): Fields {
  const synced = comparableStamp(loser.gtaskSyncedAt);
  const sameList = merged.gtaskListId && merged.gtaskListId === loser.gtaskListId;
  const isEarlier = sameList && synced && synced < comparableStamp(merged.gtaskSyncedAt);
  return isEarlier ? { ...merged, gtaskSyncedAt: synced } : merged;
}

function keepPlacesOfOldTasks({ merged, winner, loser }: Pair): void {
  if (winner.updatedAt || loser.updatedAt) return;
  for (const field of ['laneId', 'bandId', 'starred', 'starredAt']) {
    if (!(field in winner) && loser[field] != null) merged[field] = loser[field];
  }
}

/**
 * Takes every field that was changed later on the losing side.
 *
 * On this side, a field that was changed before `agreed` does not count as changed. This can't be said of the other
 * side, whose stamps may come from a device that was offline, or whose clock is slow.
 */
function takeLaterFields({ merged, winner, loser, loserIsRemote, notes }: Pair): void {
  const stamps = Object.entries((loser.fieldAt ?? {}) as Record<string, string>);
  const known = (winner.fieldAt ?? {}) as Record<string, string>;
  const later = stamps.filter(
    ([field, at]) => at > comparableStamp(known[field]) && (loserIsRemote || at > notes.agreed),
  );
  if (later.length === 0) return;
  for (const [field] of later) {
    if (loser[field] === undefined) delete merged[field];
    else merged[field] = loser[field];
  }
  merged.fieldAt = { ...known, ...Object.fromEntries(later) };
}

function joinTalk({ merged, winner, loser }: Pair): void {
  if (!Array.isArray(loser.comments) && !Array.isArray(loser.history)) return;
  const comments = mergeCommentLists(winner.comments as Comment[], loser.comments as Comment[]);
  if (!alike(comments, winner.comments)) merged.comments = comments;
  const history = mergeCommentLists(
    winner.history as HistoryEntry[],
    loser.history as HistoryEntry[],
    historyLimit,
  );
  if (!alike(history, winner.history)) merged.history = history;
}

function joinMeasureLogs({ merged, winner, loser, notes }: Pair): void {
  const own = (winner.measureLog ?? []) as MeasureLogEntry[];
  const other = (loser.measureLog ?? []) as MeasureLogEntry[];
  const known = new Set(own.map(({ at, value }) => `${at} ${value}`));
  const added = other.filter(({ at, value }) => at > notes.agreed && !known.has(`${at} ${value}`));
  if (added.length === 0) return;
  const log = [...own, ...added].sort((a, b) => (a.at < b.at ? -1 : a.at > b.at ? 1 : 0)).slice(-logLimit);
  merged.measureLog = log;
  const newest = log.at(-1);
  if (newest && added.includes(newest) && loser.measure) merged.measure = loser.measure;
}

function joinPillarNotes({ merged, winner, loser, notes }: Pair): void {
  const agreedDay = notes.agreed.slice(0, 10);
  const added = missing<PillarNote>(winner.notes, loser.notes, notes.tombs).filter(
    ({ createdAt }) => comparableStamp(createdAt) >= agreedDay,
  );
  if (added.length > 0) merged.notes = [...((winner.notes ?? []) as PillarNote[]), ...added];
}

/** Days that were deleted from the losing copy of a repeating event since then stay deleted. */
function joinSkippedDays({ merged, winner, loser, notes }: Pair): void {
  const own = (winner.skip ?? []) as DayKey[];
  const isNew = (day: DayKey) =>
    !own.includes(day) && comparableStamp(notes.tombs[seriesCopyId(winner.id, day)]) > notes.agreed;
  const added = ((loser.skip ?? []) as DayKey[]).filter(isNew);
  if (added.length > 0) merged.skip = [...own, ...added].sort();
}

/** A section that comes from the losing copy of a notebook. It is only kept if a note turns out to be in it. */
export interface JoinedSection extends NotebookSection {
  joined?: true;
}

function joinSections({ merged, winner, loser, notes }: Pair): void {
  const added = missing<JoinedSection>(winner.sections, loser.sections, notes.tombs);
  if (added.length === 0) return;
  const own = (winner.sections ?? []) as JoinedSection[];
  merged.sections = [...own, ...added.map((section) => ({ ...section, joined: true }))];
}

/** The items that only the second list has, except those that were removed. */
function missing<Item extends { id: string }>(own: unknown, other: unknown, tombs: Tombs): Item[] {
  const known = new Set(((own ?? []) as Item[]).map(({ id }) => id));
  return ((other ?? []) as Item[]).filter(({ id }) => !known.has(id) && !Object.hasOwn(tombs, id));
}
