import type { AccountSync } from '#cloud/engines.ts';
import { endFeedLink, feedsToEnd, noteFeedToEnd, setCalendarFeed } from '#cloud/feed-links.ts';
import { choicesToast, showPlainToast } from '#foundation/ui/toasts.ts';
import type { FeedScope } from '#plan/calendar/subscribed-calendars.ts';
import type { PlanStore } from '#store/plan-store.ts';

// A link that is turned off disappears from the plan at once. The backend is only told when that can no longer be
// undone, or when the page is closed.

/** By scope: ends the time for undoing, and returns the function that then tells the backend. */
const waiting = new Map<string, () => () => Promise<void>>();

/** Turns a link off, and offers to undo that. */
export function turnOffFeedLink(store: PlanStore, sync: AccountSync, { id: scope, label }: FeedScope): void {
  const link = store.data.settings.calendarFeeds?.[scope];
  if (!link) return;
  const bringBack = () => {
    // Another link may have been created in the meantime.
    if (!store.data.settings.calendarFeeds?.[scope]) setCalendarFeed(store, scope, link);
    noteFeedToEnd(sync, scope, false);
  };
  const tell = async () => {
    try {
      await endFeedLink(sync, scope);
    } catch {
      // If the page is being closed, the browser aborts the request. It is then repeated at the next start.
      if (document.hidden) return;
      bringBack();
      showPlainToast('Couldn’t turn it off. Try again.');
    }
  };
  const settle = () => {
    waiting.delete(scope);
    document.removeEventListener('visibilitychange', onHide);
    closeToast();
    return tell;
  };
  /** Whether it can still be undone. */
  const isWaiting = () => waiting.get(scope) === settle;
  const onHide = () => {
    if (document.hidden) void settle()();
  };

  setCalendarFeed(store, scope, null);
  noteFeedToEnd(sync, scope, true);
  const undo = () => {
    if (!isWaiting()) return;
    settle();
    bringBack();
  };
  const closeToast = choicesToast(
    `${label} link turned off`,
    [{ label: 'Undo', run: undo }],
    undefined,
    () => isWaiting() && void settle()(),
  );
  waiting.set(scope, settle);
  document.addEventListener('visibilitychange', onHide);
}

/** Stops the pending end of a link that was turned off, and returns the function that ends it after all. */
export function holdTurnOff(scope: string): (() => Promise<void>) | undefined {
  return waiting.get(scope)?.();
}

/** Ends links that were turned off on a page which was closed before it could tell the backend. */
export async function endLeftFeedLinks(store: PlanStore, sync: AccountSync): Promise<void> {
  for (const scope of feedsToEnd(sync)) {
    if (waiting.has(scope)) continue;
    // The link was created again, possibly on another device.
    if (store.data.settings.calendarFeeds?.[scope]) noteFeedToEnd(sync, scope, false);
    // If this fails, it is tried again at the next start.
    else await endFeedLink(sync, scope).catch(() => {});
  }
}
