import { shortDayOrYear } from '#foundation/dates.ts';
import { isClockKnown } from '#foundation/known-clock.ts';
import { plural } from '#foundation/text.ts';
import { wholeEventId } from '#plan/calendar/calendar-events.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import type { ChangeEntry, TrashEntry } from '#plan/document/change-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { isPlainObject } from './change-lists.ts';
import { identityOf } from './record-changes.ts';

const trashLifeMs = 30 * 86_400_000;
const mostEntries = 3_000;

// In order of precedence: the first collection that lost a record gives a trash entry its kind and title.
const trashKinds: readonly (readonly [collection: keyof PlanDocument, kind: string, label: string])[] = [
  ['notepads', 'notebook', 'Notebook'],
  ['lists', 'board', 'List'],
  ['projects', 'project', 'Project'],
  ['goals', 'goal', 'Goal'],
  ['pillars', 'pillar', 'Pillar'],
  ['pillarVisions', 'vision', 'Vision'],
  ['habits', 'habit', 'Habit'],
  ['tasks', 'task', 'Task'],
  ['notes', 'note', 'Note'],
  ['timeBlocks', 'timeblock', 'Dedicated zone'],
  ['localSeries', 'series', 'Repeating event'],
  ['events', 'event', 'Event'],
];

/** The contents of a trash entry in a few words: Task, 3 tasks, or Event on Fri Jan 1. */
export function trashKindText({ kind, count, changes }: TrashEntry): string {
  const label = trashKinds.find(([, known]) => known === kind)?.[2] ?? 'Item';
  if (count > 1) return plural(count, label.toLowerCase());
  if (kind !== 'event') return label;
  const events = changes.filter((change) => isRemoval(change) && change.key === 'events') as Removal[];
  const [first, next] = events.map(({ before }) => (before as CalendarEvent).date).sort();
  return first ? `${label} ${next ? 'from' : 'on'} ${shortDayOrYear(first)}` : label;
}

/** A change that removed a record. */
export type Removal = Extract<ChangeEntry, { k: 'item' }> & { before: object };

/** Whether a change removed a record. */
export const isRemoval = (change: ChangeEntry): change is Removal =>
  change.k === 'item' && isPlainObject(change.before) && change.after === undefined;

/** Names the record that a change removed. */
export const recordOf = ({ key, id }: Removal): string => `${key}/${id}`;

/** Tells whether a removed record is still missing. It looks through a collection only once, for any number of them. */
export function missingFrom(plan: PlanDocument): (removal: Removal) => boolean {
  const present = new Map<string, Set<string>>();
  return ({ key, by, id }) => {
    let ids = present.get(key);
    if (!ids) {
      const records = plan[key as keyof PlanDocument];
      ids = new Set(Array.isArray(records) ? records.map((record) => identityOf(by, record)) : []);
      present.set(key, ids);
    }
    return !ids.has(id);
  };
}

/** The changes of a step that removed records, except records that are in the plan again. */
export function removalsIn(plan: PlanDocument, changes: readonly ChangeEntry[]): Removal[] {
  // A record that the step only edited may be gone by now too, but the step did not remove it.
  return changes.filter(isRemoval).filter(missingFrom(plan));
}

/**
 * Whether restoring a record brings it back for good. A single day of a repeating event only stays if its series was
 * changed in the same step, and can thus be changed back.
 */
function canReturn({ key, before }: Removal, changes: readonly ChangeEntry[]): boolean {
  if (key !== 'events') return true;
  const { seriesId } = before as CalendarEvent;
  return (
    !seriesId ||
    changes.some((change) => change.k === 'item' && change.key === 'localSeries' && change.id === seriesId)
  );
}

/** What some removals are called in the trash, or undefined when the trash takes none of them. */
function nameOfRemoved(
  removed: readonly Removal[],
): Pick<TrashEntry, 'kind' | 'title' | 'count'> | undefined {
  for (const [collection, kind] of trashKinds) {
    const gone = removed.filter(({ key }) => key === collection);
    const [main] = gone;
    if (!main) continue;
    // An event has a record for each of its days.
    const things = new Set(
      gone.map(({ key, id, before }) => (key === 'events' ? wholeEventId(before as CalendarEvent) : id)),
    );
    const { title, name, label } = main.before as Record<string, unknown>;
    return {
      kind,
      title: String(title || name || label || '').trim() || 'Untitled',
      count: things.size,
    };
  }
  return undefined;
}

/** The trash entry for a deletion, or undefined when nothing was removed that the trash takes. */
export function trashEntryOf(
  plan: PlanDocument,
  changes: readonly ChangeEntry[],
  id: string,
): TrashEntry | undefined {
  const named = nameOfRemoved(removalsIn(plan, changes).filter((removal) => canReturn(removal, changes)));
  if (!named) return undefined;
  const deletedAt = new Date().toISOString();
  // Copied, because undoing the step puts the same records back into the plan.
  return { id, ...named, deletedAt, changes: structuredClone([...changes]) };
}

/**
 * The changes of a deletion, with the removed records as they are in its trash entry by now. A merge adds there what
 * another device had still changed in them, or made from them.
 */
export function withRecordsOfEntry(
  changes: readonly ChangeEntry[],
  entry: Pick<TrashEntry, 'changes'>,
): ChangeEntry[] {
  const kept = new Map(entry.changes.filter(isRemoval).map((removal) => [recordOf(removal), removal]));
  const own = changes.map((change) => {
    const removal = isRemoval(change) && kept.get(recordOf(change));
    if (!removal) return change;
    kept.delete(recordOf(change));
    return { ...change, before: structuredClone(removal.before) };
  });
  return [...own, ...structuredClone([...kept.values()])];
}

/** The reason with which a task is set aside that somebody else has deleted on a shared list. */
export const deletedOnShare = 'Deleted on a shared list';

/** The reason with which a task is set aside that was deleted in Google Tasks. */
export const deletedInGoogle = 'Deleted in Google Tasks';

/** Whether a task is set aside because it was deleted on a shared list by somebody else, or in Google Tasks. */
export const isDeletedByOther = ({ status, releasedReason }: Task): boolean =>
  status === 'released' && (releasedReason === deletedOnShare || releasedReason === deletedInGoogle);

/** Whether something was deleted in the last 30 days. */
function recentlyDeleted(): (entry: Pick<TrashEntry, 'deletedAt'>) => boolean {
  const oldest = isClockKnown() ? new Date(Date.now() - trashLifeMs).toISOString() : '';
  return ({ deletedAt }) => deletedAt >= oldest;
}

const byTimeOfDeletion = (one: TrashEntry, other: TrashEntry): number =>
  Number(one.deletedAt < other.deletedAt) - Number(one.deletedAt > other.deletedAt);

/** The trash without entries that are older than 30 days. Of very many, it keeps the newest. */
export function currentTrash(plan: PlanDocument): TrashEntry[] {
  const isRecent = recentlyDeleted();
  const trash = plan.trash ?? [];
  // A damaged plan can have null in place of an entry. This must not keep anybody from deleting things.
  const isCurrent = (entry: TrashEntry | null) => entry !== null && isRecent(entry);
  const current = trash.every(isCurrent) ? trash : trash.filter(isCurrent);
  // A merge joins the entries of two devices.
  return current.length > mostEntries ? current.toSorted(byTimeOfDeletion).slice(0, mostEntries) : current;
}

/**
 * Entries for the tasks that others have deleted in the last 30 days. These tasks stay in the plan, so no stored entry
 * has them.
 */
export function deletedByOthers({ tasks }: PlanDocument): TrashEntry[] {
  return tasks
    .filter(isDeletedByOther)
    .map((task): TrashEntry => {
      const { id, title, releasedAt } = task;
      const removal = { k: 'item', key: 'tasks', by: 'id', id, before: task, index: 0 } as const;
      return { id, kind: 'task', title, count: 1, deletedAt: releasedAt ?? '', changes: [removal] };
    })
    .filter(recentlyDeleted());
}

/**
 * What the trash has to offer, the latest first: each thing that is gone, once, and under the name of what is still
 * gone. Several devices can have deleted the same thing, or one has deleted it while another one has changed it, so
 * that it stayed.
 */
export function listedTrash(plan: PlanDocument): TrashEntry[] {
  const isMissing = missingFrom(plan);
  const byOthers = deletedByOthers(plan);
  const setAside = new Set(byOthers.map(({ id }) => id));
  const entries = [...currentTrash(plan), ...byOthers].sort(byTimeOfDeletion).map((entry) => {
    const isGone = (removal: Removal) =>
      (isMissing(removal) || (removal.key === 'tasks' && setAside.has(removal.id))) &&
      canReturn(removal, entry.changes);
    return { entry, gone: entry.changes.filter(isRemoval).filter(isGone) };
  });
  const known = new Set<string>();
  const listed = new Set<TrashEntry>();
  // A list brings back the tasks that were deleted with it, so it comes before an entry for one of them.
  for (const { entry, gone } of entries.toSorted((one, other) => other.gone.length - one.gone.length)) {
    if (gone.some((removal) => !known.has(recordOf(removal)))) listed.add(entry);
    for (const removal of gone) known.add(recordOf(removal));
  }
  return entries.flatMap(({ entry, gone }) =>
    listed.has(entry) ? { ...entry, ...nameOfRemoved(gone) } : [],
  );
}

/** Adds an entry at the top of the trash. */
export function putInTrash(plan: PlanDocument, entry: TrashEntry): void {
  plan.trash = currentTrash({ ...plan, trash: [entry, ...(plan.trash ?? [])] });
}
