import type { AccountSync } from '#cloud/engines.ts';
import { endFeedLink, feedsToEnd, noteFeedToEnd, setCalendarFeed } from '#cloud/feed-links.ts';
import { choicesToast, showPlainToast } from '#foundation/ui/toasts.ts';
import type { FeedScope } from '#plan/calendar/subscribed-calendars.ts';
import type { PlanStore } from '#store/plan-store.ts';

// A link that is turned off is gone from the plan at once. The backend hears of it when the time to take that back is
// over, or when the page is left.

/** By scope, what ends the time in which its link can be taken back. It gives what then tells the backend. */
const waiting = new Map<string, () => () => Promise<void>>();

/** Turns a link off, and lets the person take that back. */
export function turnOffFeedLink(store: PlanStore, sync: AccountSync, { id: scope, label }: FeedScope): void {
  const link = store.data.settings.calendarFeeds?.[scope];
  if (!link) return;
  const bringBack = () => {
    // Another may have been made meanwhile.
    if (!store.data.settings.calendarFeeds?.[scope]) setCalendarFeed(store, scope, link);
    noteFeedToEnd(sync, scope, false);
  };
  const tell = async () => {
    try {
      await endFeedLink(sync, scope);
    } catch {
      // The page may just be closing, which breaks requests off: it is tried again at the next start.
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
  /** Whether it can still be taken back. */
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

/** Keeps a link that was turned off from being ended by itself. Gives what ends it after all. */
export function holdTurnOff(scope: string): (() => Promise<void>) | undefined {
  return waiting.get(scope)?.();
}

/** Ends the links that were turned off on a page which was closed before the backend heard of it. */
export async function endLeftFeedLinks(store: PlanStore, sync: AccountSync): Promise<void> {
  for (const scope of feedsToEnd(sync)) {
    if (waiting.has(scope)) continue;
    // It was made anew elsewhere.
    if (store.data.settings.calendarFeeds?.[scope]) noteFeedToEnd(sync, scope, false);
    // What fails is tried again at the next start.
    else await endFeedLink(sync, scope).catch(() => {});
  }
}
