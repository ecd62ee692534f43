import { PlanStore } from '#store/plan-store.ts';
import { makePlan } from './plans.ts';

/** A plan store with a small plan, made from the same records as by `makePlan`. Nothing is really saved. */
export function makeStore(records: Parameters<typeof makePlan>[0] = {}): PlanStore {
  return new PlanStore(makePlan(records), { save: async () => {} });
}
