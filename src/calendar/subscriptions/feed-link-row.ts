import type { AccountSync } from '#cloud/engines.ts';
import { requestFeedLink, setCalendarFeed } from '#cloud/feed-links.ts';
import { Signal } from '#foundation/signals.ts';
import { connectionRow } from '#foundation/ui/connection-row.ts';
import { type Child, makeButton } from '#foundation/ui/element.ts';
import { showLightToast, showPlainToast } from '#foundation/ui/toasts.ts';
import type { FeedScope } from '#plan/calendar/subscribed-calendars.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { holdTurnOff, turnOffFeedLink } from './ended-links.ts';

/** The scope whose link is being created. */
const feedLinkBusy = new Signal<string | undefined>(undefined);

/** Creates the private link of a scope. It replaces an existing one. */
export async function makeFeedLink(
  store: PlanStore,
  sync: AccountSync,
  scope: string,
  isRenewal: boolean,
): Promise<void> {
  if (feedLinkBusy.value !== undefined) return;
  feedLinkBusy.value = scope;
  const turnOff = holdTurnOff(scope);
  try {
    setCalendarFeed(store, scope, await requestFeedLink(sync, scope));
    showLightToast(isRenewal ? 'New link made · the old one stopped working' : 'Link made');
  } catch {
    showPlainToast('Couldn’t make a link. Try again.');
    await turnOff?.();
  } finally {
    feedLinkBusy.value = undefined;
  }
}

async function copyLink(link: string): Promise<void> {
  try {
    await navigator.clipboard?.writeText(link);
    if (navigator.clipboard) showLightToast('Copied');
  } catch {
    showPlainToast(link, 8_000);
  }
}

/** The row of a list, or of all tasks, with its private link. */
export function renderFeedLinkRow(store: PlanStore, sync: AccountSync, scope: FeedScope): HTMLElement {
  const link = store.data.settings.calendarFeeds?.[scope.id];
  const isBusy = feedLinkBusy.value === scope.id;
  const make = () => void makeFeedLink(store, sync, scope.id, Boolean(link));
  const actions = (): Child => {
    if (!link) {
      const get = makeButton('mini-btn', make, isBusy ? 'Making…' : 'Get a link');
      get.disabled = isBusy;
      get.title =
        'Makes a private address that Apple Calendar, Outlook or Google Calendar can subscribe to. Anyone with it can see these tasks.';
      return get;
    }
    return [
      makeButton('mini-btn', () => void copyLink(link), 'Copy'),
      makeButton('mini-btn', make, 'New link'),
      makeButton('mini-btn', () => turnOffFeedLink(store, sync, scope), 'Turn off'),
    ];
  };
  const row = connectionRow({ name: scope.label, hint: link, address: link, actions: actions() });
  row.dataset.record = `feed:${scope.id}`;
  return row;
}
