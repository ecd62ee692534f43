import type { Goal, GoalMeasure } from '#plan/document/goal-types.ts';
import type { PlanStore } from '#store/plan-store.ts';

// Whoever tries another way to measure a goal finds the one before as it was, for as long as the page is open.
const leftMeasures = new WeakMap<PlanStore, Map<string, GoalMeasure>>();

/** Measures a goal in another way. What was set up for a way that it had before comes back with that. */
export function changeMeasureKind(store: PlanStore, { id, measure }: Goal, kind: GoalMeasure['kind']): void {
  if (measure.kind === kind) return;
  const left = leftMeasures.get(store) ?? new Map<string, GoalMeasure>();
  leftMeasures.set(store, left.set(`${id} ${measure.kind}`, structuredClone(measure)));
  store.setMeasureKind(id, kind, left.get(`${id} ${kind}`));
}
