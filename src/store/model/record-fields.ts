import type { Impact } from './basic-types.ts';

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
