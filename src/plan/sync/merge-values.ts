import { isPlainObject } from '#plan/changes/change-lists.ts';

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

/** Two maps in one; of a key that both have, `pick` chooses the value. */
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

function isRecordList(value: unknown): value is PlainRecord[] {
  return Array.isArray(value) && value.every((item) => isPlainObject(item) && typeof item.id === 'string');
}

/**
 * What became of a value that was changed in two places, part by part where it has parts. `base` is what it was
 * before; where both sides changed the same thing, mine stays.
 */
export function mergeJsonValues(base: unknown, mine: unknown, theirs: unknown): unknown {
  if (alike(mine, theirs) || alike(theirs, base)) return mine;
  if (alike(mine, base)) return theirs;
  if (isRecordList(mine) && isRecordList(theirs)) {
    return mergeRecordLists(isRecordList(base) ? base : [], mine, theirs);
  }
  if (isPlainObject(mine) && isPlainObject(theirs)) {
    return mergeObjects(isPlainObject(base) ? base : {}, mine, theirs);
  }
  return mine;
}

const byId = (records: readonly PlainRecord[]) => new Map(records.map((record) => [record.id, record]));

function mergeRecordLists(
  base: readonly PlainRecord[],
  mine: readonly PlainRecord[],
  theirs: readonly PlainRecord[],
): unknown[] {
  const old = byId(base);
  const own = byId(mine);
  const other = byId(theirs);
  return [...new Set([...other.keys(), ...own.keys()])].flatMap((id) => {
    const before = old.get(id);
    const ours = own.get(id);
    const others = other.get(id);
    if (ours && others) return [mergeJsonValues(before, ours, others)];
    const only = ours ?? others;
    // Unchanged on one side and missing on the other: it was removed there.
    return before && alike(only, before) ? [] : [only];
  });
}

function mergeObjects(base: Fields, mine: Fields, theirs: Fields): Fields {
  const keys = new Set([...Object.keys(theirs), ...Object.keys(mine)]);
  const merged = [...keys].map((key) => {
    const value = mergeJsonValues(ownValue(base, key), ownValue(mine, key), ownValue(theirs, key));
    return [key, value] as const;
  });
  return Object.fromEntries(merged.filter(([, value]) => value !== undefined));
}
