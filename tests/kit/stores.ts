import { PlanStore } from '#store/plan-store.ts';
import { makePlan } from './plans.ts';

/** A plan store over a small plan, made of what `makePlan` takes; what it saves goes nowhere. */
export function makeStore(records: Parameters<typeof makePlan>[0] = {}): PlanStore {
  return new PlanStore(makePlan(records), { save: async () => {} });
}
