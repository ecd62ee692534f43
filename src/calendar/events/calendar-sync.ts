import type { PlanStore } from '#store/plan-store.ts';

/** Shows what the calendars hold now. */
export async function syncCalendars(_store: PlanStore, rerender: () => void): Promise<void> {
  // The plan's own calendar needs no fetching.
  rerender();
}

/** Shows what a calendar holds after it was written to. */
export async function afterWrite(store: PlanStore, rerender: () => void, _calendarId: string): Promise<void> {
  await syncCalendars(store, rerender);
}
