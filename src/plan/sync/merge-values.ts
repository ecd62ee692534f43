import { isPlainObject } from '#plan/changes/change-lists.ts';
import { mergeBlockWords, mergeWritten } from './merge-texts.ts';

export type Fields = Record<string, unknown>;
export type PlainRecord = Fields & { id: string };

/**
 * Whether two plain values say the same. A field without a value counts as missing, and the order of fields does
 * not count. Stops at the first difference, so that going through two large plans is cheap.
 */
export function alike(one: unknown, other: unknown): boolean {
  if (one === other) return true;
  if (typeof one !== 'object' || typeof other !== 'object' || !one || !other) return false;
  if (Array.isArray(one) || Array.isArray(other)) return alikeLists(one, other);
  const mine = one as Fields;
  const theirs = other as Fields;
  let surplus = 0;
  for (const key in mine) {
    if (mine[key] === undefined) continue;
    surplus++;
    if (!alike(mine[key], theirs[key])) return false;
  }
  for (const key in theirs) if (theirs[key] !== undefined) surplus--;
  return surplus === 0;
}

function alikeLists(one: unknown, other: unknown): boolean {
  if (!Array.isArray(one) || !Array.isArray(other) || one.length !== other.length) return false;
  for (let index = 0; index < one.length; index++) if (!alike(one[index], other[index])) return false;
  return true;
}

// Some maps are keyed by what people type, and every object has a "toString".
const ownValue = <Value>(fields: Readonly<Record<string, Value>>, key: string): Value | undefined =>
  Object.hasOwn(fields, key) ? fields[key] : undefined;

/** Joins two maps. For a key that both have, `pick` chooses the value. */
export function mergeKeyed<Value>(
  local: Readonly<Record<string, Value>> | undefined,
  remote: Readonly<Record<string, Value>> | undefined,
  pick: (mine: Value, theirs: Value) => Value,
): Record<string, Value> | undefined {
  if (!local || !remote) return local || remote ? { ...(local ?? remote) } : undefined;
  const merged = new Map(Object.entries(remote));
  for (const [key, mine] of Object.entries(local)) {
    const theirs = merged.get(key);
    merged.set(key, theirs === undefined ? mine : pick(mine, theirs));
  }
  return Object.fromEntries(merged);
}

// The fields that identify an item in its list, even when everything else about it changes. A word that stands for a
// board has that board's id, so `word` comes first. The strokes of a sketch are only ever replaced, never changed, so
// all their fields together identify them.
const strokeFields = ['t', 'c', 's', 'p'] as const;
const namingFields = [
  ['word'],
  ['id'],
  ['habitId', 'date'],
  ['weekStart'],
  ['at', 'value'],
  strokeFields,
] as const;

const isStroke = (item: unknown) => isPlainObject(item) && strokeFields.every((field) => field in item);

function nameOf(item: unknown): string | undefined {
  // A repeating event has one rule, among other lines.
  if (typeof item === 'string') return item.startsWith('RRULE:') ? 'RRULE' : item;
  if (!isPlainObject(item)) return undefined;
  const fields = namingFields.find((names) => names.every((name) => item[name] !== undefined));
  return fields?.map((name) => item[name]).join('|');
}

/** The items of a list by what identifies them; undefined when that is not known for all of them. */
export function itemsByName<Item = unknown>(list: unknown): Map<string, Item> | undefined {
  if (!Array.isArray(list)) return undefined;
  const items = new Map<string, Item>();
  for (const item of list) {
    let name = nameOf(item);
    // Pressing twice at the same place draws the same dot twice.
    while (name !== undefined && items.has(name) && isStroke(item)) name += '+';
    if (name === undefined || items.has(name)) return undefined;
    items.set(name, item);
  }
  return items;
}

/**
 * Merges a value that was changed in two places, part by part if it has parts. `base` is the value before both changes.
 * Where both sides have changed the same thing, `mine` is kept.
 */
export function mergeJsonValues(base: unknown, mine: unknown, theirs: unknown): unknown {
  if (alike(mine, theirs) || isUnchanged(theirs, base)) return mine;
  if (isUnchanged(mine, base)) return theirs;
  const own = itemsByName(mine ?? (Array.isArray(theirs) ? [] : undefined));
  const other = itemsByName(theirs ?? (Array.isArray(mine) ? [] : undefined));
  if (own && other) {
    const old = itemsByName(base) ?? new Map<string, unknown>();
    return mergeItems(old, own, other, (name) =>
      mergeListItem(old.get(name), own.get(name), other.get(name)),
    );
  }
  if (!isPlainObject(mine) || !isPlainObject(theirs)) return mine;
  if (mine.taskId !== theirs.taskId) return laterSession(mine, theirs);
  return haveSameFields(mine, theirs) ? mergeObjects(isPlainObject(base) ? base : {}, mine, theirs) : mine;
}

// An absent list and an empty one mean the same.
const isNoList = (value: unknown) => value === undefined || (Array.isArray(value) && value.length === 0);
const isUnchanged = (value: unknown, base: unknown) =>
  alike(value, base) || (isNoList(value) && isNoList(base));

// Half of "every 2 weeks" and half of "every month" is neither, and records of different kinds have different fields.
const haveSameFields = (mine: Fields, theirs: Fields): boolean =>
  mine.kind === theirs.kind && (mine.kind !== undefined || mine.unit === undefined);

/** The focus session that was saved last. The minutes of one say nothing about the task of the other. */
const laterSession = (mine: Fields, theirs: Fields): Fields =>
  Number(theirs.at) > Number(mine.at) ? theirs : mine;

function mergeListItem(before: unknown, mine: unknown, theirs: unknown): unknown {
  if (mine !== undefined && theirs !== undefined) return mergeJsonValues(before, mine, theirs);
  const only = mine ?? theirs;
  // If one side has not changed it and the other lacks it, it was removed there.
  return before !== undefined && alike(only, before) ? undefined : only;
}

type Items = ReadonlyMap<string, unknown>;

/**
 * Merges two lists item by item. If `merge` gives undefined for an item, it is removed. The side that has moved items
 * decides on their order, and an item that only the other side has stays behind the one that it was behind.
 */
export function mergeItems<Item>(
  base: Items,
  mine: Items,
  theirs: Items,
  merge: (name: string) => Item | undefined,
): Item[] {
  const [lead, other] = isInOrderOf(base, theirs) ? [mine, theirs] : [theirs, mine];
  const merged: Item[] = [];
  const add = (name: string) => {
    const item = merge(name);
    if (item !== undefined) merged.push(item);
  };
  const behind = new Map<string | undefined, string[]>();
  let last: string | undefined;
  for (const name of other.keys()) {
    if (lead.has(name)) last = name;
    else if (behind.has(last)) behind.get(last)?.push(name);
    else behind.set(last, [name]);
  }
  for (const name of [undefined, ...lead.keys()]) {
    if (name !== undefined) add(name);
    for (const next of behind.get(name) ?? []) add(next);
  }
  return merged;
}

/** Whether the old items that are left are still in the same order. */
function isInOrderOf(base: Items, items: Items): boolean {
  const left = [...base.keys()].filter((name) => items.has(name));
  let next = 0;
  for (const name of items.keys()) if (base.has(name) && name !== left[next++]) return false;
  return true;
}

const timeFields = ['start', 'end', 'allDay'];

/**
 * Whether both sides have changed the time to which a field belongs. Half of one time and half of another could end
 * before it begins.
 */
export function isTimeContested(field: string, base: Fields, one: Fields, other: Fields): boolean {
  if (!timeFields.includes(field)) return false;
  const [old, own, others] = [base, one, other].map((side) => timeFields.map((name) => side[name]));
  return !alike(own, others) && !alike(own, old) && !alike(others, old);
}

function mergeObjects(base: Fields, mine: Fields, theirs: Fields): Fields {
  const keys = new Set([...Object.keys(theirs), ...Object.keys(mine)]);
  const merged = [...keys].map((key) => {
    const [old, own, other] = [ownValue(base, key), ownValue(mine, key), ownValue(theirs, key)];
    if (isTimeContested(key, base, mine, theirs)) return [key, own] as const;
    // Only items of lists contain what people write, such as the steps of a task.
    const text = 'id' in mine ? mergeWritten(key, old, own, other) : undefined;
    const value = text ?? mergeJsonValues(old, own, other);
    if (key !== 'config' || !isPlainObject(own) || !isPlainObject(other)) return [key, value] as const;
    // The words of a block lie among its settings.
    const words = mergeBlockWords(mine.kind, isPlainObject(old) ? old : undefined, own, other);
    return [key, words ? { ...(value as Fields), ...words } : value] as const;
  });
  return Object.fromEntries(merged.filter(([, value]) => value !== undefined));
}
