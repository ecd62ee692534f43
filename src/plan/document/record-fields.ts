import type { Impact } from '#foundation/basic-types.ts';

/** Changes to a record. A value of undefined removes the field. */
export type Changes<T> = { [Field in keyof T]?: T[Field] | undefined };

/** Applies changes to a record in place. */
export function assignChanges<T extends object>(record: T, changes: Changes<T>): void {
  Object.assign(record, changes);
  for (const field of Object.keys(changes) as (keyof T)[]) {
    if (changes[field] === undefined) delete record[field];
  }
}

/** Makes a record equal to another one in place: it takes over the other's fields and loses all its own. */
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

/** The same changes, with `impact` and its older name `priority` set to one value. */
export function syncImpactAlias<T extends ImpactFields>(changes: T): T {
  if ('impact' in changes) return { ...changes, priority: changes.impact ?? null };
  if ('priority' in changes) return { ...changes, impact: changes.priority ?? null };
  return changes;
}
