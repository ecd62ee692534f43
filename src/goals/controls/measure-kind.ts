import type { Goal, GoalMeasure } from '#plan/document/goal-types.ts';
import type { PlanStore } from '#store/plan-store.ts';

// Earlier measures of goals, until the application is reloaded. Whoever switches to another kind of measure and back
// finds the old one unchanged.
const leftMeasures = new WeakMap<PlanStore, Map<string, GoalMeasure>>();

/** Changes the kind of a goal's measure. If the goal had this kind before, its values are restored. */
export function changeMeasureKind(store: PlanStore, { id, measure }: Goal, kind: GoalMeasure['kind']): void {
  if (measure.kind === kind) return;
  const left = leftMeasures.get(store) ?? new Map<string, GoalMeasure>();
  leftMeasures.set(store, left.set(`${id} ${measure.kind}`, structuredClone(measure)));
  store.setMeasureKind(id, kind, left.get(`${id} ${kind}`));
}
