import { compareKeys } from '#foundation/ordering.ts';
import { isLocalCalendarId } from '#plan/calendar/calendar-sources.ts';
import type { PlanList } from '#plan/document/board-types.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import type { TrashEntry } from '#plan/document/change-types.ts';
import type { HabitEntry } from '#plan/document/habit-types.ts';
import type { Notebook } from '#plan/document/note-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { PlanSettings } from '#plan/document/settings-types.ts';
import type { GtaskGoneEntry } from '#plan/document/task-types.ts';
import { mergeOtherKey } from './merge-layouts.ts';
import {
  comparableStamp,
  type JoinedSection,
  later,
  type MergeNotes,
  mergeRecordPair,
  recordStamp,
  type Tombs,
  tombstonedSince,
} from './merge-records.ts';
import { type Fields, mergeKeyed, type PlainRecord } from './merge-values.ts';
import { keepOverruled } from './overruled-records.ts';

// Merges two plans that were changed separately. There is no log of what was done, so the merge reads the stamps and
// tombs that every change leaves. "Local" is the plan on this device or in this tab, "remote" the other one.

/** The collections that are merged record by record. */
export const mergedCollections = [
  'tasks',
  'notes',
  'lists',
  'goals',
  'projects',
  'habits',
  'notepads',
  'pillars',
  'activity',
  'pillarVisions',
  'localSeries',
  'threads',
  'spaces',
] as const satisfies readonly (keyof PlanDocument)[];

const keysWithRules: ReadonlySet<string> = new Set([
  ...mergedCollections,
  'habitEntries',
  'events',
  'tombs',
  'notified',
  'gtaskGone',
  'reviewedAt',
  'trash',
]);

const earlier = (one: string, other: string): string => (one < other ? one : other);

/**
 * The remote plan, with everything that was done to the local one since both were the same, at `agreed`. Afterwards:
 *
 * - Whatever was created on either side is there. What was removed on one side is gone, unless the other side has
 *   changed it since.
 * - A record that was changed on both sides is as in the later copy. For tasks, this is decided field by field. A task
 *   that was done on one side is done. Comments, history, logged values and notes of pillars are kept from both sides,
 *   and days deleted from a repeating event on either side stay deleted.
 * - There is one Inbox, with the tasks of both.
 * - Neither of the two plans was changed.
 *
 * For keys without records, the remote value is kept; `mergeOtherKeys` can do better. The result still has to be
 * upgraded.
 */
export function mergeDocuments(
  local: PlanDocument,
  remote: PlanDocument,
  agreed: string | null | undefined,
): PlanDocument {
  const merged: PlanDocument = { ...remote };
  const tombs = mergeKeyed(local.tombs, remote.tombs, later);
  if (tombs) merged.tombs = tombs;
  const notes: MergeNotes = { agreed: agreed ?? '', tombs: tombs ?? {}, copies: [], overruled: [] };

  for (const key of mergedCollections) {
    const mine = local[key] as unknown as PlainRecord[] | undefined;
    const theirs = remote[key] as unknown as PlainRecord[] | undefined;
    if (!mine && !theirs) continue;
    (merged as unknown as Fields)[key] = mergeCollection(key, mine ?? [], theirs ?? [], notes);
  }
  joinDefaultLists(merged, new Set(remote.lists?.map(({ id }) => id)));
  dropUnusedJoinedSections(merged);

  if (local.habitEntries || remote.habitEntries) {
    merged.habitEntries = mergeHabitEntries(local.habitEntries ?? [], remote.habitEntries ?? [], notes);
  }
  if (local.events || remote.events) {
    merged.events = mergeEvents(local.events ?? [], remote.events ?? [], notes);
  }
  if (local.trash) merged.trash = mergeTrash(local.trash, remote.trash ?? [], notes);
  Object.assign(merged, mergeNotifiedAndGone(local, remote));
  addCopies(merged, notes.copies);
  if (local.settings && remote.settings) {
    merged.settings = mergeSettings(local.settings, remote.settings, notes.tombs);
  }
  const reviewedAt = mergeKeyed(local.reviewedAt, remote.reviewedAt, later);
  if (reviewedAt) merged.reviewedAt = reviewedAt;
  keepOverruled(merged, notes);
  return merged;
}

function mergeCollection(
  key: string,
  local: readonly PlainRecord[],
  remote: readonly PlainRecord[],
  notes: MergeNotes,
): PlainRecord[] {
  const merged = new Map(remote.map((record) => [record.id, record]));
  const known = new Set<string>();
  for (const mine of local) {
    known.add(mine.id);
    const theirs = merged.get(mine.id);
    if (theirs) merged.set(mine.id, mergeRecordPair(key, mine, theirs, notes));
    else if (isNew(mine.id, recordStamp(mine), notes)) merged.set(mine.id, mine);
    else noteOverruled(key, mine, notes);
  }
  return [...merged.values()].filter((record) => {
    if (known.has(record.id) || !tombstonedSince(record.id, recordStamp(record), notes.tombs)) return true;
    noteOverruled(key, record, notes);
    return false;
  });
}

function noteOverruled(key: string, record: PlainRecord, { agreed, overruled }: MergeNotes): void {
  if (agreed && recordStamp(record) > agreed) overruled.push({ key, record });
}

/** Whether something that only the local plan has was created since then, and not removed on the other side. */
function isNew(id: string, stamp: string, { agreed, tombs }: MergeNotes): boolean {
  return stamp > agreed && !tombstonedSince(id, stamp, tombs);
}

/**
 * Lists with the same key are merged into one, even though they were created separately. Most lists have no such key.
 */
function joinKey(list: PlanList): string | undefined {
  if (list.isInbox) return 'inbox';
  if (!list.isDefault) return undefined;
  return `default:${list.projectId ?? ''}:${list.goalId ?? ''}:${list.pillarId ?? ''}`;
}

/**
 * Merges the Inboxes and hidden lists, which each device creates for itself. The remote ones stay and take in the
 * tasks.
 */
export function joinDefaultLists(plan: PlanDocument, remoteIds: ReadonlySet<string>): void {
  const staying = new Map<string, string>();
  for (const list of plan.lists ?? []) {
    const key = joinKey(list);
    if (key && remoteIds.has(list.id) && !staying.has(key)) staying.set(key, list.id);
  }
  const replaced = new Map<string, string>();
  for (const list of plan.lists ?? []) {
    const heir = staying.get(joinKey(list) ?? '');
    if (heir && !remoteIds.has(list.id)) replaced.set(list.id, heir);
  }
  if (replaced.size === 0) return;
  plan.lists = plan.lists?.filter(({ id }) => !replaced.has(id)) ?? [];
  plan.tasks = plan.tasks.map((task) => {
    const listId = replaced.get(task.listId);
    return listId ? { ...task, listId } : task;
  });
}

/** Removes the sections that came from the losing copy of a notebook, except those that contain a note. */
export function dropUnusedJoinedSections(plan: PlanDocument): void {
  const isJoined = (section: JoinedSection) => section.joined === true;
  if (!plan.notepads?.some(({ sections }) => sections?.some(isJoined))) return;
  const used = new Set(plan.notes.map(({ sectionId }) => sectionId));
  plan.notepads = plan.notepads.map((notebook): Notebook => {
    if (!notebook.sections?.some(isJoined)) return notebook;
    const kept = notebook.sections.filter((section) => !isJoined(section) || used.has(section.id));
    const sections = kept.map(({ joined, ...section }: JoinedSection) => section);
    return { ...notebook, sections };
  });
}

function mergeHabitEntries(
  local: readonly HabitEntry[],
  remote: readonly HabitEntry[],
  notes: MergeNotes,
): HabitEntry[] {
  const keyOf = ({ habitId, date }: HabitEntry) => `${habitId}|${date}`;
  const merged = new Map(remote.map((entry) => [keyOf(entry), entry]));
  const known = new Set<string>();
  for (const mine of local) {
    const key = keyOf(mine);
    known.add(key);
    const stamp = comparableStamp(mine.markedAt);
    const theirs = merged.get(key);
    const wins = theirs
      ? stamp > notes.agreed && stamp > comparableStamp(theirs.markedAt)
      : isNew(key, stamp, notes);
    if (wins) merged.set(key, mine);
  }
  return [...merged]
    .filter(
      ([key, entry]) => known.has(key) || !tombstonedSince(key, comparableStamp(entry.markedAt), notes.tombs),
    )
    .map(([, entry]) => entry);
}

const isOwn = ({ sourceId }: CalendarEvent): boolean => isLocalCalendarId(sourceId);

/** Merges the events of the application's own calendar; all others are taken from the remote plan. */
function mergeEvents(
  local: readonly CalendarEvent[],
  remote: readonly CalendarEvent[],
  notes: MergeNotes,
): CalendarEvent[] {
  const isBuried = (event: CalendarEvent) =>
    isOwn(event) && tombstonedSince(event.id, comparableStamp(event.syncedAt), notes.tombs);
  const fresh = new Map(
    local
      .filter((event) => isOwn(event) && isNew(event.id, comparableStamp(event.syncedAt), notes))
      .map((event) => [event.id, event]),
  );
  const merged = remote
    .filter((event) => !isBuried(event))
    .map((theirs) => {
      const mine = isOwn(theirs) ? fresh.get(theirs.id) : undefined;
      if (!mine) return theirs;
      fresh.delete(mine.id);
      // An earlier merge may have brought in a change that the other side has changed again since.
      return comparableStamp(mine.syncedAt) > comparableStamp(theirs.syncedAt) ? mine : theirs;
    });
  return [...merged, ...fresh.values()];
}

/** What the other side has in its trash, and what was deleted here since, the latest first. */
function mergeTrash(
  local: readonly TrashEntry[],
  remote: readonly TrashEntry[],
  { agreed }: MergeNotes,
): TrashEntry[] {
  const known = new Set(remote.map(({ id }) => id));
  const fresh = local.filter(({ id, deletedAt }) => !known.has(id) && deletedAt > agreed);
  return [...fresh, ...remote].sort((one, other) => compareKeys(other.deletedAt, one.deletedAt));
}

/** The reminders that either side has shown, and the removals of Google tasks that either side has queued. */
export function mergeNotifiedAndGone(
  local: PlanDocument,
  remote: PlanDocument,
): Pick<PlanDocument, 'notified' | 'gtaskGone'> {
  const notified = mergeKeyed(local.notified, remote.notified, earlier) ?? {};
  const gone = new Map<string, GtaskGoneEntry>();
  for (const entry of [...(remote.gtaskGone ?? []), ...(local.gtaskGone ?? [])]) {
    const first = gone.get(entry.id);
    gone.set(entry.id, first ? mergeGoneEntries(first, entry) : entry);
  }
  return {
    notified,
    ...((local.gtaskGone || remote.gtaskGone) && { gtaskGone: [...gone.values()] }),
  };
}

/**
 * Merges two entries about the same Google task. What the person has decided counts more than an entry without a
 * decision.
 */
function mergeGoneEntries(first: GtaskGoneEntry, second: GtaskGoneEntry): GtaskGoneEntry {
  const { kept, keepCopy, ask, sent, chosen, ...entry } = {
    ...first,
    list: first.list ?? second.list ?? null,
  };
  const merged: GtaskGoneEntry = { ...entry, ...((sent || second.sent) && { sent: true }) };
  if (keepCopy || second.keepCopy) return { ...merged, keepCopy: true, kept: true };
  if (chosen || second.chosen) return { ...merged, chosen: true, why: chosen ? first.why : second.why };
  if (ask || second.ask) {
    const task = first.task ?? second.task;
    return { ...merged, ask: true, kept: true, why: 'copy', ...(task !== undefined && { task }) };
  }
  return { ...merged, ...(kept && { kept }) };
}

/** Queues the removal of duplicate Google tasks. */
export function addCopies(plan: PlanDocument, copies: readonly GtaskGoneEntry[]): void {
  if (copies.length === 0) return;
  const known = new Set(plan.gtaskGone?.map(({ id }) => id));
  plan.gtaskGone = [...(plan.gtaskGone ?? []), ...copies.filter(({ id }) => !known.has(id))];
}

function mergeSettings(local: PlanSettings, remote: PlanSettings, tombs: Tombs): PlanSettings {
  const merged: PlanSettings = { ...remote };
  // An event that was marked undone has a "-" before the time.
  const timeOf = (mark: string) => mark.replace(/^-/, '');
  const eventsDone = mergeKeyed(local.eventsDone, remote.eventsDone, (mine, theirs) =>
    timeOf(mine) >= timeOf(theirs) ? mine : theirs,
  );
  if (eventsDone) merged.eventsDone = eventsDone;
  const shareSpaces = mergeKeyed(local.shareSpaces, remote.shareSpaces, (mine) => mine);
  if (shareSpaces) merged.shareSpaces = shareSpaces;
  if (local.assignees || remote.assignees) {
    const assignees = [...(remote.assignees ?? []), ...(local.assignees ?? [])];
    const byId = new Map(assignees.map((assignee) => [String(assignee.id), assignee]));
    merged.assignees = [...byId].filter(([id]) => !Object.hasOwn(tombs, id)).map(([, assignee]) => assignee);
  }
  return merged;
}

/**
 * Merges keys without rules of their own, such as settings and layouts, value by value, by comparing both sides with
 * the earlier plan `base`. `merged` is the result of `mergeDocuments` for the two plans.
 */
export function mergeOtherKeys(
  base: Partial<PlanDocument> | undefined,
  mine: PlanDocument,
  merged: PlanDocument,
  theirs: PlanDocument,
): PlanDocument {
  const result: Fields = { ...merged };
  for (const key of new Set([...Object.keys(mine), ...Object.keys(theirs)])) {
    if (keysWithRules.has(key)) continue;
    const name = key as keyof PlanDocument;
    const value = mergeOtherKey(name, base ?? {}, mine, theirs);
    if (value === undefined) delete result[key];
    else result[key] = value;
  }
  return result as unknown as PlanDocument;
}
