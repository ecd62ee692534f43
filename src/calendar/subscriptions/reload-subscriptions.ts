import type { AccountSync } from '#cloud/engines.ts';
import { refreshIcsSources } from '#cloud/ics-sources.ts';
import { currentTimeZone } from '#foundation/dates.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { endLeftFeedLinks } from './ended-links.ts';

const refreshEveryMs = 30 * 60_000;

interface Kept {
  readonly store: PlanStore;
  readonly sync: AccountSync | undefined;
}

/** Regularly reloads the subscribed calendars while the page is visible, and ends links that were turned off. */
export function keepUpCalendarLinks({ store, sync }: Kept): void {
  let readAt = Number.NEGATIVE_INFINITY;
  let zone = currentTimeZone();
  const keepUp = () => {
    // The plan only has the first day of some events, which can be another one in a new time zone.
    const isDue = Date.now() - readAt >= refreshEveryMs || zone !== currentTimeZone();
    // Without a network, every calendar would be reported as broken.
    if (document.hidden || !navigator.onLine || !isDue) return;
    readAt = Date.now();
    zone = currentTimeZone();
    void refreshIcsSources(store);
    if (sync?.userId) void endLeftFeedLinks(store, sync);
  };
  keepUp();
  setInterval(keepUp, refreshEveryMs);
  document.addEventListener('visibilitychange', keepUp);
  addEventListener('online', keepUp);
  store.subscribe(() => zone !== currentTimeZone() && keepUp());
}
