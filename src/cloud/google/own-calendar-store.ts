import type { PlanStore } from '#store/plan-store.ts';

let ownStore: PlanStore | undefined;

/** Says which plan has the application's own calendar in it. Its screens, which load later, then find it there. */
export function keepOwnCalendarIn(store: PlanStore): void {
  ownStore = store;
}

/** The plan with the application's own calendar, once there is one. */
export function ownCalendarStore(): PlanStore | undefined {
  return ownStore;
}
