import type { PlanStore } from '#store/plan-store.ts';

/** Lets screens reach the application's own calendar in this plan, without keeping the first page waiting for it. */
export async function offerOwnCalendar(store: PlanStore): Promise<void> {
  const [{ googleClient }, { makeLocalCalendarSource }] = await Promise.all([
    import('./calendar-client.ts'),
    import('./own-calendar.ts'),
  ]);
  googleClient().useLocal(makeLocalCalendarSource(store));
}
