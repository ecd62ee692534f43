import type { AccountSync } from '#cloud/engines.ts';
import { refreshIcsSources } from '#cloud/ics-sources.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { endLeftFeedLinks } from './ended-links.ts';

const refreshEveryMs = 30 * 60_000;

/** What is kept up: the open plan, and its account. */
interface Kept {
  readonly store: PlanStore;
  readonly sync: AccountSync | undefined;
}

/** Reads the subscribed calendars anew from time to time while somebody looks, and ends links that were turned off. */
export function keepUpCalendarLinks({ store, sync }: Kept): void {
  let readAt = Number.NEGATIVE_INFINITY;
  const keepUp = () => {
    // A device without a network would only find every calendar faulty.
    if (document.hidden || !navigator.onLine || Date.now() - readAt < refreshEveryMs) return;
    readAt = Date.now();
    void refreshIcsSources(store);
    if (sync?.userId) void endLeftFeedLinks(store, sync);
  };
  keepUp();
  setInterval(keepUp, refreshEveryMs);
  document.addEventListener('visibilitychange', keepUp);
  addEventListener('online', keepUp);
}
