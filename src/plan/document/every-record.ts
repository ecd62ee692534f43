import { copyOf } from '#foundation/plain-values.ts';
import type { IncomingPlan } from './plan-document.ts';

/** Replaces all records by copies, for work that may change any of them in place. */
export function takeEveryRecord(plan: IncomingPlan): void {
  const collections = plan as unknown as Record<string, unknown>;
  for (const [key, value] of Object.entries(collections)) {
    if (Array.isArray(value)) collections[key] = copyOf(value);
  }
}
