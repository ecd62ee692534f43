import type { DayKey } from '#foundation/basic-types.ts';
import { recordById } from '#foundation/records.ts';
import { markOwnTime } from '#plan/calendar/event-timing.ts';
import { expandRecurrence } from '#plan/calendar/series-days.ts';
import { applyChanges, isPlainObject, sameJson } from '#plan/changes/change-lists.ts';
import { changesThatRetie } from '#plan/changes/lost-ties.ts';
import {
  deletedByOthers,
  isDeletedByOther,
  isRemoval,
  type Removal,
  recordOf,
  removalsIn,
  trashEntryOf,
  withRecordsOfEntry,
} from '#plan/changes/trash.ts';
import type { PlanList } from '#plan/document/board-types.ts';
import type { LocalSeries } from '#plan/document/calendar-types.ts';
import type { ChangeEntry, TrashEntry } from '#plan/document/change-types.ts';
import { parseSeriesCopyId } from '#plan/document/ids.ts';
import { freeItemName, type NamedKind, namesOfKind, renamedMessage } from '#plan/document/names.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { makeSound } from '#plan/intake/plan-fields.ts';
import { findHomes } from '#plan/lists/orphaned-items.ts';
import { lastChange } from '#plan/sync/merge-records.ts';
import type { PlanStore } from '#store/plan-store.ts';

/**
 * Gives a repeating event the days back that a deletion took from it. Days that were deleted by themselves at other
 * times stay away.
 */
function changesThatRefill(plan: PlanDocument, change: ChangeEntry): ChangeEntry[] {
  if (change.k !== 'item' || change.key !== 'localSeries' || !change.before || !change.after) return [];
  const now = recordById(plan.localSeries, change.id);
  if (!now) return [];
  const [before, after] = [change.before, change.after] as [LocalSeries, LocalSeries];
  const isBack = (day: DayKey) => after.skip?.includes(day) && !before.skip?.includes(day);
  const filled = {
    ...now,
    ...(now.skip && { skip: now.skip.filter((day) => !isBack(day)) }),
    ...(sameJson(now.recurrence, after.recurrence) && { recurrence: before.recurrence }),
  };
  return [{ ...change, before: filled, after: structuredClone(now) }];
}

/**
 * Lets restored days of repeating events stand alone if their series was deleted since, or no longer takes place on
 * them. Otherwise they would soon be removed again.
 */
function releaseLostDays(plan: PlanDocument, removals: readonly Removal[]): void {
  for (const { key, id } of removals) {
    const event = key === 'events' ? recordById(plan.events, id) : undefined;
    const { seriesId = '', day = '' } = parseSeriesCopyId(id) ?? {};
    if (!event || event.seriesId !== seriesId) continue;
    const series = recordById(plan.localSeries, seriesId);
    const hasDay = series && expandRecurrence(series.recurrence, series.date, day).includes(day);
    if (!hasDay) event.seriesId = null;
  }
}

/**
 * A removed list as it comes back. It is no longer the Inbox or the capture list if another list has taken that role.
 */
function withoutTakenRoles(plan: PlanDocument, change: Removal): Removal {
  if (change.key !== 'lists') return change;
  const { isCapture, ...list } = change.before as PlanList;
  if (list.isInbox && plan.lists.some((other) => other.isInbox)) list.isInbox = list.isDefault = false;
  const isFree = !plan.lists.some((other) => other.isCapture);
  return { ...change, before: { ...list, ...(isCapture && isFree && { isCapture }) } };
}

/** The collections in which no two records may have the same name, with the field of the name. */
const namedKinds: Readonly<Record<string, readonly [kind: NamedKind, field: string]>> = {
  lists: ['board', 'name'],
  projects: ['board', 'title'],
  goals: ['vision', 'title'],
  pillars: ['pillar', 'name'],
};

/** Gives restored records similar free names if others have taken theirs since. The person is told of that. */
function renameWhereTaken(store: PlanStore, removals: readonly Removal[]): void {
  for (const { key, id } of removals) {
    const [kind, field = ''] = namedKinds[key] ?? [];
    const named = kind && recordById(namesOfKind(store.data, kind), id);
    if (!named) continue;
    const { name } = named;
    const free = freeItemName(store.data, kind, name, id);
    if (free === name.trim()) continue;
    Object.assign(store.edit(key as 'lists', id) ?? {}, { [field]: free });
    // Comes after the message that something was restored, which would replace it.
    queueMicrotask(() => store.onNameClash?.(renamedMessage(kind, name, free)));
  }
}

/**
 * What undoes a removal: it brings back the records and their ties, and corrects what Google and other devices were
 * told.
 */
function changesThatRestore(plan: PlanDocument, changes: readonly ChangeEntry[]): ChangeEntry[] {
  const removals = new Map<ChangeEntry, Removal>(removalsIn(plan, changes).map((each) => [each, each]));
  return changes.flatMap((change) => {
    const removal = removals.get(change);
    if (removal) return withoutTakenRoles(plan, removal);
    const isTold =
      (change.k === 'item' && change.key === 'gtaskGone' && change.before === undefined) ||
      (change.k === 'field' && change.key === 'tombs');
    return isTold ? change : [...changesThatRefill(plan, change), ...changesThatRetie(plan, change)];
  });
}

/** The changes of a deletion that concern a single record, with its marks, its tomb and its Google task. */
function changesAbout(changes: readonly ChangeEntry[], recordId: string): ChangeEntry[] {
  const googleTasks = changes.flatMap((change) => {
    const before = change.k === 'item' && change.id === recordId && change.before;
    return isPlainObject(before) && before.gtaskId ? before.gtaskId : [];
  });
  return changes.filter((change) => {
    if (change.k === 'field') return change.key === 'tombs' && change.sub === recordId;
    if (change.k !== 'item') return false;
    const { id, key } = change;
    return (
      id === recordId || id.startsWith(`${recordId}|`) || (key === 'gtaskGone' && googleTasks.includes(id))
    );
  });
}

/** The fields that tell in what a record is kept: first the id of that list, goal or notebook, then its place there. */
const homeFields: Readonly<Record<string, readonly string[]>> = {
  lists: ['listId'],
  goals: ['goalId'],
  notepads: ['notebookId', 'sectionId', 'pageOrder'],
};

/** An entry that also takes things home that were restored while their list, goal or notebook was still in it. */
function withThingsToTakeHome(
  plan: PlanDocument,
  entry: TrashEntry,
  restored: readonly Removal[],
): TrashEntry {
  const moves = entry.changes.filter(isRemoval).flatMap(({ key, id }) => {
    const [field = '', ...places] = homeFields[key] ?? [];
    return restored.flatMap((removal) => {
      const before = removal.before as Record<string, unknown>;
      if (!field || before[field] !== id) return [];
      const after = structuredClone(recordById(plan[removal.key as 'tasks'], removal.id));
      const home = [field, ...places].filter((name) => name in before).map((name) => [name, before[name]]);
      return { ...removal, before: { ...after, ...Object.fromEntries(home) }, after };
    });
  });
  return moves.length > 0 ? { ...entry, changes: [...entry.changes, ...moves] } : entry;
}

/** The changes that only edited records, by the record. */
const editsIn = (changes: readonly ChangeEntry[]): ReadonlyMap<string, ChangeEntry> =>
  new Map(
    changes.flatMap((change) =>
      change.k === 'item' && change.before && change.after ? [[`${change.key}/${change.id}`, change]] : [],
    ),
  );

/** Lets tasks that are tied to their restored event again stay where they were planned since. */
function keepPlannedSince(plan: PlanDocument, changes: readonly ChangeEntry[]): void {
  for (const change of editsIn(changes).values()) {
    if (change.k !== 'item' || change.key !== 'tasks') continue;
    const [before, after] = [change.before, change.after] as [Task, Task];
    const task = before.eventId && !after.eventId && recordById(plan.tasks, change.id);
    if (task) markOwnTime(plan, task);
  }
}

/**
 * The changes of an entry, with the removed records as they were last. Another entry can have a later version, because
 * the record was still there on another device, or again.
 */
function withLatestRecords(trash: readonly TrashEntry[], changes: readonly ChangeEntry[]): ChangeEntry[] {
  const own = changes.filter(isRemoval);
  const names = new Set(own.map(recordOf));
  const others = trash.flatMap((entry) =>
    entry.changes.filter(isRemoval).filter((removal) => names.has(recordOf(removal))),
  );
  const stampOf = ({ before }: Removal) => lastChange(before as Record<string, unknown>);
  const versions = [...others, ...own].sort(
    (one, other) => Number(stampOf(one) > stampOf(other)) - Number(stampOf(one) < stampOf(other)),
  );
  return withRecordsOfEntry(changes, { changes: versions });
}

/** Removes tasks for good that are in the plan only because others have deleted them. */
function removeSetAside(store: PlanStore, ids: ReadonlySet<string>): void {
  const gone = store.data.tasks.filter((task) => ids.has(task.id) && isDeletedByOther(task));
  if (gone.length === 0) return;
  for (const { id } of gone) store.deletedByHand.add(id);
  store.data.tasks = store.data.tasks.filter((task) => !gone.includes(task));
}

/** Restoring deleted things, or deleting them for good. Tasks that others have deleted are named by their own ids. */
export const trashOperations = {
  /** Puts back what an entry removed, or only one record of it; false when the entry is gone. */
  restoreFromTrash(this: PlanStore, id: string, recordId?: string): boolean {
    const find = () => recordById(this.trash, id) ?? recordById(deletedByOthers(this.data), id);
    if (!find()) return false;
    this.checkpoint('Restored');
    // Comes after the checkpoint, which can put what was deleted last into the trash.
    this.editAll();
    const entry = find();
    if (!entry) return false;
    const changes = recordId === undefined ? entry.changes : changesAbout(entry.changes, recordId);
    const restored = new Set(changes);
    const removals = removalsIn(this.data, changes);
    const isSetAside = ({ id: taskId }: Removal) => {
      const task = recordById(this.data.tasks, taskId);
      return task !== undefined && isDeletedByOther(task);
    };
    const setAside = changes.filter(isRemoval).filter(isSetAside);
    const latest = structuredClone(withLatestRecords(this.trash, changes));
    applyChanges(this.data, changesThatRestore(this.data, latest));
    // With other things, a task comes back as it was: set aside, if somebody else had deleted it before.
    const tasks = removals.every(isSetAside) ? [...setAside, ...removals] : setAside;
    for (const task of tasks) this.returnSharedTask(task.id);
    keepPlannedSince(this.data, changes);
    releaseLostDays(this.data, removals);
    makeSound(this.data);
    renameWhereTaken(this, removals);
    findHomes(this.data);
    // Without what was restored: if that is deleted again, it must not come back from here as it was before.
    const rest = entry.changes.filter((change) => !restored.has(change));
    const left = trashEntryOf(this.data, rest, id);
    this.data.trash = this.trash.flatMap((other) => {
      if (other !== entry) return withThingsToTakeHome(this.data, other, removals);
      return left ? { ...left, deletedAt: entry.deletedAt } : [];
    });
    return true;
  },

  /** Deletes for good what an entry removed, also where another entry has the same. */
  deleteFromTrash(this: PlanStore, id: string): void {
    const entry = recordById(this.trash, id) ?? recordById(deletedByOthers(this.data), id);
    const gone = entry?.changes.filter(isRemoval) ?? [];
    const names = new Set(gone.map(recordOf));
    this.data.trash = this.trash.flatMap((other) => {
      if (other.id === id) return [];
      const same = other.changes.filter(isRemoval).filter((removal) => names.has(recordOf(removal)));
      if (same.length === 0) return other;
      const about = new Set(same.flatMap((removal) => changesAbout(other.changes, removal.id)));
      const rest = other.changes.filter((change) => !about.has(change));
      const left = trashEntryOf(this.data, rest, other.id);
      return left ? { ...left, deletedAt: other.deletedAt } : [];
    });
    removeSetAside(this, new Set(gone.map((removal) => removal.id)));
  },

  emptyTrash(this: PlanStore): void {
    this.data.trash = [];
    removeSetAside(this, new Set(deletedByOthers(this.data).map((entry) => entry.id)));
  },
};
