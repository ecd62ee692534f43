import type { Impact } from '#foundation/basic-types.ts';

/** Changes to a record; undefined takes off a field that may be absent. */
export type Changes<T> = { [Field in keyof T]?: T[Field] | undefined };

/** Lays changes over a record. */
export function assignChanges<T extends object>(record: T, changes: Changes<T>): void {
  Object.assign(record, changes);
  for (const field of Object.keys(changes) as (keyof T)[]) {
    if (changes[field] === undefined) delete record[field];
  }
}

/** Gives a record the fields of another one, and no others. */
export function replaceFields<T extends object>(record: T, fields: T): void {
  for (const field of Object.keys(record) as (keyof T)[]) {
    if (!(field in fields)) delete record[field];
  }
  Object.assign(record, fields);
}

/** A copy without the fields that have no value; null is a value. */
export function withoutAbsent<T extends object>(
  record: T,
): { [Field in keyof T]: Exclude<T[Field], undefined> } {
  const present = Object.entries(record).filter(([, value]) => value !== undefined);
  return Object.fromEntries(present) as { [Field in keyof T]: Exclude<T[Field], undefined> };
}

interface ImpactFields {
  impact?: Impact | null | undefined;
  priority?: Impact | null | undefined;
}

/** Changes in which `impact` and its older name `priority` say the same. */
export function syncImpactAlias<T extends ImpactFields>(changes: T): T {
  if ('impact' in changes) return { ...changes, priority: changes.impact ?? null };
  if ('priority' in changes) return { ...changes, impact: changes.priority ?? null };
  return changes;
}
