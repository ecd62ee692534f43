import type { PlanDocument } from './plan-document.ts';

// Plans that a store holds, each with the number of changes it has had. Only these are remembered for: a store
// tells of every change, anybody else may change a plan without a word.
const changes = new WeakMap<PlanDocument, number>();

/** Tells that a plan held by a store has changed, so that nothing worked out of it before is used again. */
export function planChanged(plan: PlanDocument): void {
  changes.set(plan, (changes.get(plan) ?? 0) + 1);
}

/** Makes a reader that works something out of the whole plan once and keeps it until the plan changes. */
export function derived<T>(build: (plan: PlanDocument) => T): (plan: PlanDocument) => T {
  const kept = new WeakMap<PlanDocument, { at: number; value: T }>();
  return (plan) => {
    const at = changes.get(plan);
    if (at === undefined) return build(plan);
    const last = kept.get(plan);
    if (last?.at === at) return last.value;
    const value = build(plan);
    kept.set(plan, { at, value });
    return value;
  };
}
