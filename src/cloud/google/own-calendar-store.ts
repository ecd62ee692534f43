import type { PlanStore } from '#store/plan-store.ts';

let ownStore: PlanStore | undefined;

/** Sets the plan that contains the application's own calendar, for screens that are loaded later. */
export function keepOwnCalendarIn(store: PlanStore): void {
  ownStore = store;
}

/** The plan that contains the application's own calendar, if it is open. */
export function ownCalendarStore(): PlanStore | undefined {
  return ownStore;
}
