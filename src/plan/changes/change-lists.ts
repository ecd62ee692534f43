import type { IsoTime } from '#foundation/basic-types.ts';
import { copyOf } from '#foundation/plain-values.ts';
import { leaveGoogleTask } from '#plan/calendar/google-removals.ts';
import type { ChangeEntry, ElementKey } from '#plan/document/change-types.ts';
import { googleTaskFields } from '#plan/document/plan-constants.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { stampedCollections } from '#plan/document/stamped-collections.ts';
import { stampAfter } from '#plan/document/stamps.ts';
import type { Task } from '#plan/document/task-types.ts';
import { bury, pruneTombs } from '#plan/document/tombs.ts';
import { mergeWritten } from '#plan/sync/merge-texts.ts';
import { changesOfList, identityOf, keepsOrder } from './record-changes.ts';

type Fields = Record<string, unknown>;

/** The calendar source of events made in the application itself. */
const ownSourceId = 'orvane-local';

const gtaskBoardFields = ['gtaskListId', 'gtaskSyncedAt', 'gtaskLinkedAt', 'gtaskUnlinkedAt'];

/** Fields that an undo leaves alone. What a sync has written since the step is about the other side. */
const fieldsLeftByUndo: Readonly<Record<string, readonly string[]>> = {
  // Stamps are left alone, too: the next commit stamps what the undo changes, and fields that were edited later keep
  // their stamps.
  tasks: [...googleTaskFields, 'fieldAt', 'sharedSeen', 'sharedTexts'],
  notes: ['sharedSeen', 'sharedTexts'],
  lists: gtaskBoardFields,
  goals: gtaskBoardFields,
  projects: gtaskBoardFields,
  pillars: gtaskBoardFields,
};

/** Fields that nobody writes: stamps, and what a sync knows. */
const unwritten: ReadonlySet<string> = new Set([
  ...['createdAt', 'updatedAt', 'markedAt', 'syncedAt', 'history', 'sent'],
  ...Object.values(fieldsLeftByUndo).flat(),
]);

const stampedKeys: ReadonlySet<string> = new Set(stampedCollections.map((collection) => collection.key));

/** Whether a value is an object, but not an array. */
export function isPlainObject(value: unknown): value is Fields {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

/** Whether two values give the same JSON text. */
export function sameJson(one: unknown, other: unknown): boolean {
  return one === other || JSON.stringify(one) === JSON.stringify(other);
}

/** The fields that somebody has written between two states of a record. */
export const writtenFields = (one: Readonly<Fields>, other: Readonly<Fields>): string[] =>
  [...new Set([...Object.keys(one), ...Object.keys(other)])].filter(
    (field) => !unwritten.has(field) && !sameJson(one[field], other[field]),
  );

/** How the elements of a collection are identified, or undefined when they can't be. */
export function elementKeyOf(
  collection: string,
  ...sides: readonly (readonly unknown[])[]
): ElementKey | undefined {
  const isMarks = collection === 'habitEntries' || collection === 'habitMarks';
  const by = isMarks ? 'mark' : collection === 'weekPlans' ? 'week' : 'id';
  const isNamed = by === 'id' ? hasId : isPlainObject;
  return sides.every((side) => side.every(isNamed)) ? by : undefined;
}

function hasId(value: unknown): value is Fields & { id: string } {
  return isPlainObject(value) && typeof value.id === 'string';
}

const arrayOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);
const fieldsOf = (value: unknown): Fields => (isPlainObject(value) ? value : {});

/** The changes that lead from the later plan back to the earlier one. */
export function diffPlan(before: PlanDocument, after: PlanDocument): ChangeEntry[] {
  const old = before as unknown as Fields;
  const now = after as unknown as Fields;
  return [...new Set([...Object.keys(old), ...Object.keys(now)])].flatMap((key) => diffValue(key, old, now));
}

function diffValue(key: string, old: Fields, now: Fields): ChangeEntry[] {
  const was = orEmptyLike(old[key], now[key]);
  const is = orEmptyLike(now[key], old[key]);
  if (Array.isArray(was) && Array.isArray(is)) {
    const by = elementKeyOf(key, was, is);
    if (by) return diffRecords(key, by, was, is);
  } else if (isPlainObject(was) && isPlainObject(is)) {
    return diffFields(key, was, is);
  }
  return sameJson(was, is) ? [] : [wholeChange(key, old)];
}

// An absent collection and an empty one mean the same.
function orEmptyLike(value: unknown, other: unknown): unknown {
  if (value !== undefined) return value;
  if (Array.isArray(other)) return [];
  return isPlainObject(other) ? {} : undefined;
}

function wholeChange(key: string, old: Fields): ChangeEntry {
  return key in old ? { k: 'whole', key, had: true, before: old[key] } : { k: 'whole', key, had: false };
}

function diffFields(key: string, was: Fields, is: Fields): ChangeEntry[] {
  const changes: ChangeEntry[] = [];
  for (const sub of new Set([...Object.keys(was), ...Object.keys(is)])) {
    const before = ownField(was, sub);
    const after = ownField(is, sub);
    if (sameJson(before, after)) continue;
    const had = Object.hasOwn(was, sub);
    changes.push({
      k: 'field',
      key,
      sub,
      had,
      ...(had && { before }),
      ...(after !== undefined && { after: structuredClone(after) }),
    });
  }
  return changes;
}

// Some objects have keys that people type, and every object has a "toString".
const ownField = (fields: Fields, name: string): unknown =>
  Object.hasOwn(fields, name) ? fields[name] : undefined;

/** The changes that lead from the later state of a collection back to the earlier one. */
export function diffRecords(
  key: string,
  by: ElementKey,
  was: readonly object[],
  is: readonly object[],
): ChangeEntry[] {
  const changes = changesOfList(by, was, is).flatMap(
    ({ id, index, was: before, is: after }): ChangeEntry[] => {
      if (!before) return [{ k: 'item', key, by, id, index }];
      if (!after) return [{ k: 'item', key, by, id, before, index }];
      return sameJson(before, after) ? [] : [{ k: 'item', key, by, id, before, after, index }];
    },
  );
  if (changes.length > 0 || keepsOrder(by, was, is)) return changes;
  return [{ k: 'order', key, by, ids: was.map((element) => identityOf(by, element)) }];
}

/** The same for two changes when they are about the same thing. */
const subjectOf = (change: ChangeEntry): string =>
  JSON.stringify([
    change.k,
    change.key,
    change.k === 'item' && change.id,
    change.k === 'field' && change.sub,
  ]);

/** Combines a change with a later one of the same thing; undefined when the later one has undone the first. */
function changeThrough(first: ChangeEntry, then: ChangeEntry): ChangeEntry | undefined {
  if (first.k === 'item' && then.k === 'item') {
    const isThere = then.after !== undefined || then.before === undefined;
    if (first.before === undefined) return isThere ? first : undefined;
    if (sameJson(first.before, then.after)) return undefined;
    const { after: _, ...was } = first;
    return { ...was, ...(then.after !== undefined && { after: then.after }) };
  }
  if (first.k === 'field' && then.k === 'field') {
    const { after: _, ...was } = first;
    return { ...was, ...(then.after !== undefined && { after: then.after }) };
  }
  return first;
}

/** The changes that undo two steps, one of which came right after the other. */
export function joinedChanges(first: readonly ChangeEntry[], then: readonly ChangeEntry[]): ChangeEntry[] {
  const later = new Map(then.map((change) => [subjectOf(change), change]));
  const joined = first.flatMap((change) => {
    const next = later.get(subjectOf(change));
    later.delete(subjectOf(change));
    return next ? (changeThrough(change, next) ?? []) : change;
  });
  return [...joined, ...later.values()];
}

/** Whether nobody has written in one of two plans what the changes have touched. */
export function changesStillHold(
  one: PlanDocument,
  other: PlanDocument,
  changes: readonly ChangeEntry[],
): boolean {
  const [a, b] = [valuesIn(one), valuesIn(other)];
  return changes.every((change) => {
    const [was, is] = [a(change), b(change)];
    // Another device may have told Google or the members of a share.
    return sameJson(was, is) || (isPlainObject(was) && isPlainObject(is) && !writtenFields(was, is).length);
  });
}

/**
 * Returns a function that gives what a change is about, as it is in a plan, which must not change meanwhile; for a
 * change of the order, the identities.
 */
export function valuesIn(plan: PlanDocument): (change: ChangeEntry) => unknown {
  const find = elementFinder(plan);
  return (change) => {
    const value = (plan as unknown as Fields)[change.key];
    if (change.k === 'item') return find(change.key, change.by, change.id);
    if (change.k === 'order') return arrayOf(value).map((element) => identityOf(change.by, element));
    return change.k === 'field' ? ownField(fieldsOf(value), change.sub) : value;
  };
}

/**
 * Returns a function that finds elements of a plan. It goes through each collection once, so the plan must not change
 * meanwhile.
 */
function elementFinder(plan: PlanDocument): (key: string, by: ElementKey, id: string) => unknown {
  const found = new Map<string, Map<string, unknown>>();
  return (key, by, id) => {
    let elements = found.get(key);
    if (!elements) {
      elements = elementsById(by, arrayOf((plan as unknown as Fields)[key]));
      found.set(key, elements);
    }
    return elements.get(id);
  };
}

function elementsById(by: ElementKey, elements: readonly unknown[]): Map<string, unknown> {
  return new Map(elements.map((element) => [identityOf(by, element), element]));
}

/** The current value after undoing the step from `before` to `after`, with everything that has changed since. */
function mergeThreeWay(current: unknown, before: unknown, after: unknown): unknown {
  if (sameJson(before, after)) return current;
  if (sameJson(current, after)) return before;
  if (isPlainObject(current) && isPlainObject(before) && isPlainObject(after)) {
    return mergeFields(current, before, after);
  }
  const [was, became] = [before ?? [], after ?? []];
  if (isRecordList(current) && isRecordList(was) && isRecordList(became)) {
    const merged = mergeRecords(current, was, became);
    return merged.length > 0 ? merged : before && [];
  }
  return before;
}

function mergeFields(current: Fields, before: Fields, after: Fields): Fields {
  const merged = { ...current };
  for (const field of new Set([...Object.keys(before), ...Object.keys(after)])) {
    const old = ownField(before, field);
    const next = ownField(after, field);
    if (sameJson(old, next)) continue;
    const value = Object.hasOwn(current, field)
      ? // What others have written in the text since stays.
        (mergeWritten(field, next, current[field], old ?? '') ?? mergeThreeWay(current[field], old, next))
      : old;
    if (value === undefined && !Object.hasOwn(before, field)) delete merged[field];
    else merged[field] = value;
  }
  return merged;
}

type RecordList = (Fields & { id: string })[];

function isRecordList(value: unknown): value is RecordList {
  return Array.isArray(value) && value.every(hasId);
}

function mergeRecords(current: RecordList, before: RecordList, after: RecordList): unknown[] {
  const was = new Map(before.map((record) => [record.id, record]));
  const became = new Map(after.map((record) => [record.id, record]));
  const merged: RecordList = [];
  for (const record of current) {
    const old = was.get(record.id);
    const next = became.get(record.id);
    if (next && !old) continue;
    merged.push(old && next ? (mergeThreeWay(record, old, next) as RecordList[number]) : record);
  }
  before.forEach((record, index) => {
    if (became.has(record.id) || merged.some((kept) => kept.id === record.id)) return;
    merged.splice(index, 0, record);
  });
  const onlyReordered =
    before.length === after.length && before.every((record) => sameJson(record, became.get(record.id)));
  if (onlyReordered) sortByIds(merged, 'id', [...was.keys()]);
  return merged;
}

/** Sorts elements in the order of a list of identities. Those that are not in the list go last and keep their order. */
function sortByIds(elements: unknown[], by: ElementKey, ids: readonly string[]): void {
  const places = new Map(ids.map((id, index) => [id, index]));
  const placeOf = (element: unknown) => places.get(identityOf(by, element)) ?? ids.length;
  elements.sort((a, b) => placeOf(a) - placeOf(b));
}

type ItemChange = Extract<ChangeEntry, { k: 'item' }>;
type FieldChange = Extract<ChangeEntry, { k: 'field' }>;

const assigneeIds = ({ settings }: PlanDocument) => (settings.assignees ?? []).map(({ id }) => id);

/**
 * Undoes changes in a plan and keeps what was edited since.
 *
 * What is restored counts as changed now, and what is removed leaves a tomb. Otherwise the next merge with another
 * device would reverse the undo. The `before` sides become part of the plan.
 */
export function applyChanges(plan: PlanDocument, changes: readonly ChangeEntry[]): void {
  const now = new Date().toISOString();
  const fields = plan as unknown as Fields;
  const sent = new Set((plan.gtaskGone ?? []).filter((entry) => entry.sent).map((entry) => entry.id));
  const linked = new Set<unknown>(plan.tasks.map(({ gtaskId }) => gtaskId));
  const buried: string[] = [];
  // The changes may remove tombs that other devices still have.
  const tombs = { ...plan.tombs };
  const assignees = assigneeIds(plan);
  const collections = new Map<string, Map<string, unknown>>();
  const byId = ({ key, by }: ItemChange) => {
    const known = collections.get(key) ?? elementsById(by, arrayOf(fields[key]));
    collections.set(key, known);
    return known;
  };
  for (const change of changes) {
    const { key } = change;
    if (change.k === 'item') {
      if (!Array.isArray(fields[key])) fields[key] = [];
      const elements = fields[key] as unknown[];
      const current = standingWhereExpected(elements, change) ?? byId(change).get(change.id);
      const restored = takenBack(change, current, stampAfter(tombs[change.id], now), sent);
      if (restored === current) continue;
      if (current === undefined) {
        dropTakenLink(restored as Fields, plan.lists, { linked, removedAt: tombs[change.id], now });
      }
      putElement(elements, change.index, current, restored);
      if (restored !== undefined) collections.get(key)?.set(change.id, restored);
      else if (needsOwnTomb(key, current)) buried.push(change.id);
    } else if (change.k === 'order') {
      if (Array.isArray(fields[key])) sortByIds(fields[key], change.by, change.ids);
    } else if (change.k === 'field') {
      if (!isPlainObject(fields[key])) fields[key] = {};
      const target = fields[key] as Fields;
      const value = fieldTakenBack(ownField(target, change.sub), change);
      putBack(target, change.sub, { had: change.had || value !== undefined, before: value });
    } else {
      putBack(fields, key, change);
    }
  }
  const kept = new Set(assigneeIds(plan));
  buried.push(...assignees.filter((id) => !kept.has(id)));
  // This comes last, because the changes may contain an older tomb of the same record.
  for (const id of buried) bury(plan, id, now, false);
  if (buried.length > 0) pruneTombs(plan);
}

function putBack(target: Fields, name: string, change: { had: boolean; before?: unknown }): void {
  if (change.had) target[name] = change.before;
  else delete target[name];
}

function isTextList(value: unknown): value is string[] {
  return Array.isArray(value) && value.length > 0 && value.every((text) => typeof text === 'string');
}

/** A field of a top-level object after undoing the change; undefined when the field has to be removed. */
function fieldTakenBack(current: unknown, change: FieldChange): unknown {
  const { had, after } = change;
  // The step created this field, but other things may have been added to it since.
  if (!had && isTextList(after) && isTextList(current)) {
    const rest = current.filter((text) => !after.includes(text));
    return rest.length > 0 ? rest : undefined;
  }
  if (had || !isPlainObject(after)) return stepBack(current, change);
  const rest = stepBack(current, { before: {}, after });
  return sameJson(rest, {}) ? undefined : rest;
}

/** The value before a change, with everything that has changed in it since. */
function stepBack(current: unknown, { before, after }: { before?: unknown; after?: unknown }): unknown {
  return current === undefined || after === undefined ? before : mergeThreeWay(current, before, after);
}

/**
 * The element that a change is about, if it is still at its old position, or at either end, where new elements are put.
 */
function standingWhereExpected(elements: readonly unknown[], { by, id, index }: ItemChange): unknown {
  return [elements[index], elements[0], elements.at(-1)].find(
    (element) => element !== undefined && identityOf(by, element) === id,
  );
}

/**
 * Replaces one element with another. Without an old one, the element is added; without a new one, the old one is
 * removed.
 */
function putElement(elements: unknown[], index: number, old: unknown, element: unknown): void {
  if (old === undefined) elements.splice(Math.min(Math.max(index, 0), elements.length), 0, element);
  else if (element === undefined) elements.splice(elements.indexOf(old), 1);
  else elements[elements.indexOf(old)] = element;
}

/** An element after undoing the change; undefined when the change had added it. */
function takenBack(change: ItemChange, current: unknown, now: IsoTime, sent: ReadonlySet<string>): unknown {
  const { key, before } = change;
  // A removal that was already sent to Google can't be undone.
  if (key === 'gtaskGone' && isPlainObject(current) && current.sent) return current;
  if (before === undefined) return undefined;
  // Whoever was still writing in a deleted note has brought it back, and keeps the new words.
  if (key === 'notes' && change.after === undefined && isPlainObject(current)) return current;

  const value = stepBack(current, change);
  if (!isPlainObject(value)) return value;
  // What was committed never changes, but whoever undoes it can go on with the record.
  const restored = copyOf(value);
  if (isPlainObject(current)) {
    // Nobody has unlinked a board without a link that has this time of before: another board has taken its link over.
    const gaveLink = !current.gtaskListId && current.gtaskUnlinkedAt === restored.gtaskUnlinkedAt;
    for (const field of fieldsLeftByUndo[key] ?? []) {
      if (gaveLink && gtaskBoardFields.includes(field)) continue;
      if (field in current) restored[field] = current[field];
      else delete restored[field];
    }
  } else {
    if (stampedKeys.has(key)) restored.updatedAt = now;
    if (key === 'tasks' && sent.has(String(restored.gtaskId))) {
      for (const field of googleTaskFields) delete restored[field];
    }
  }
  stampRestored(key, restored, now);
  return restored;
}

/**
 * Unlinks a restored task or list from Google if another one has taken over its Google task or list since it was
 * removed. `linked` holds the ids of the Google tasks that have a task.
 */
function dropTakenLink(
  restored: Fields,
  lists: PlanDocument['lists'],
  {
    linked,
    removedAt = '',
    now,
  }: { linked: ReadonlySet<unknown>; removedAt: IsoTime | undefined; now: IsoTime },
): void {
  const { id, listId, gtaskId, gtaskList, gtaskListId } = restored;
  /** Whether another list than the given one has been linked to a Google list since then. */
  const isTaken = (googleListId: unknown, own: unknown) =>
    lists.some(
      (each) =>
        each.id !== own && each.gtaskListId === googleListId && (each.gtaskLinkedAt ?? '') > removedAt,
    );
  if (gtaskId && (linked.has(gtaskId) || isTaken(gtaskList, listId))) {
    leaveGoogleTask(restored as unknown as Task);
  }
  if (gtaskListId && isTaken(gtaskListId, id)) {
    for (const field of gtaskBoardFields) delete restored[field];
    restored.gtaskUnlinkedAt = now;
  }
}

/** Writes the stamp that a merge reads, for records that no commit stamps. */
function stampRestored(key: string, value: Fields, now: IsoTime): void {
  if (key === 'notes') value.updatedAt = now;
  if (key === 'habitEntries') value.markedAt = now;
  if (key === 'events' && value.sourceId === ownSourceId) value.syncedAt = now;
}

/** Whether the next commit leaves no tomb for a removed element, so that one has to be written here. */
function needsOwnTomb(key: string, element: unknown): boolean {
  if (key === 'habitEntries' || key === 'activity') return true;
  return key === 'events' && isPlainObject(element) && element.sourceId === ownSourceId;
}
