import { buildConfig } from '#foundation/build-settings.ts';
import { readStoredJson, removeStoredKey, writeStoredJson } from '#foundation/device-storage.ts';
import { hasServerPart } from '#foundation/server-address.ts';
import type { PlanStore } from '#store/plan-store.ts';
import type { AccountSync } from './engines.ts';

// Private links by which other calendars can read the person's tasks. The backend stores a secret for each scope.

/** The name of the backend's project in a link. Undefined if it can't be determined from the backend's address. */
function backendProjectRef(): string | undefined {
  const { backendUrl } = buildConfig;
  const hosted = /^https:\/\/([a-z0-9]+)\.supabase\.co$/i.exec(backendUrl);
  // A backend on the page's own host is the only one there.
  return hosted?.[1] ?? (backendUrl === location.origin ? 'local' : undefined);
}

/** Whether such links work in this build. */
export function hasFeedLinks(): boolean {
  return hasServerPart('cal') && backendProjectRef() !== undefined;
}

/**
 * The last request for each scope. The next one waits for it, because an earlier request must not end a link that is
 * created later.
 */
const asked = new Map<string, Promise<unknown>>();

function askInTurn(sync: AccountSync, procedure: string, scope: string): Promise<unknown> {
  const ask = () => sync.rest('POST', `rpc/${procedure}`, { p_scope: scope });
  const answer = (asked.get(scope) ?? Promise.resolve()).then(ask, ask);
  asked.set(scope, answer);
  return answer;
}

/** Creates the link of a scope. An earlier link stops working. */
export async function requestFeedLink(sync: AccountSync, scope: string): Promise<string> {
  const project = backendProjectRef();
  if (!project) throw new Error('The backend has no name for links.');
  const token = await askInTurn(sync, 'calendar_feed_new', scope);
  if (typeof token !== 'string' || !/^[0-9a-f]{32,128}$/.test(token)) throw new Error('No link was made.');
  noteFeedToEnd(sync, scope, false);
  return `${buildConfig.appOrigin}/api/cal/${project}/${token}.ics`;
}

/** Makes the link of a scope stop working. */
export async function endFeedLink(sync: AccountSync, scope: string): Promise<void> {
  if (!sync.userId) throw new Error('Nobody is signed in.');
  await askInTurn(sync, 'calendar_feed_off', scope);
  noteFeedToEnd(sync, scope, false);
}

/** Stores the link of a scope in the plan, or that there is none. */
export function setCalendarFeed(store: PlanStore, scope: string, link: string | null): void {
  const { [scope]: _, ...others } = store.data.settings.calendarFeeds ?? {};
  store.updateSettings({ calendarFeeds: link ? { ...others, [scope]: link } : others });
}

const toEndKey = ({ userId }: Pick<AccountSync, 'userId'>) => `orvane.feedsToEnd.${userId}`;

/**
 * The scopes whose links were turned off without the backend having confirmed it. They are stored on the device,
 * because until then everybody with such a link can still use it.
 */
export function feedsToEnd(sync: AccountSync): string[] {
  const stored = readStoredJson<string[]>(toEndKey(sync));
  return Array.isArray(stored) ? stored : [];
}

/** Stores whether the link of a scope still has to be ended. */
export function noteFeedToEnd(sync: AccountSync, scope: string, isDue: boolean): void {
  const others = feedsToEnd(sync).filter((each) => each !== scope);
  const due = isDue ? [...others, scope] : others;
  if (due.length > 0) writeStoredJson(toEndKey(sync), due);
  else removeStoredKey(toEndKey(sync));
}
