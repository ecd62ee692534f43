import { buildConfig } from '#foundation/build-settings.ts';
import { readStoredJson, removeStoredKey, writeStoredJson } from '#foundation/device-storage.ts';
import { hasServerPart } from '#foundation/server-address.ts';
import type { PlanStore } from '#store/plan-store.ts';
import type { AccountSync } from './engines.ts';

// Private addresses at which calendars elsewhere read the person's tasks. The backend knows one secret for each scope.

/** What the backend's project is called in a link, if that can be told from the backend's address. */
function backendProjectRef(): string | undefined {
  const { backendUrl } = buildConfig;
  const hosted = /^https:\/\/([a-z0-9]+)\.supabase\.co$/i.exec(backendUrl);
  // A backend that answers at the page's own address is the only one there.
  return hosted?.[1] ?? (backendUrl === location.origin ? 'local' : undefined);
}

/** Whether calendars elsewhere find anything at such links. */
export function hasFeedLinks(): boolean {
  return hasServerPart('cal') && backendProjectRef() !== undefined;
}

/** What was asked last about each scope. The next waits for it: a link may not be ended by what was asked before it was made. */
const asked = new Map<string, Promise<unknown>>();

function askInTurn(sync: AccountSync, procedure: string, scope: string): Promise<unknown> {
  const ask = () => sync.rest('POST', `rpc/${procedure}`, { p_scope: scope });
  const answer = (asked.get(scope) ?? Promise.resolve()).then(ask, ask);
  asked.set(scope, answer);
  return answer;
}

/** Makes the link of a scope; the one that it had stops working. */
export async function requestFeedLink(sync: AccountSync, scope: string): Promise<string> {
  const project = backendProjectRef();
  if (!project) throw new Error('The backend has no name for links.');
  const token = await askInTurn(sync, 'calendar_feed_new', scope);
  if (typeof token !== 'string' || !/^[0-9a-f]{32,128}$/.test(token)) throw new Error('No link was made.');
  noteFeedToEnd(sync, scope, false);
  return `${buildConfig.appOrigin}/api/cal/${project}/${token}.ics`;
}

/** Lets nobody read the link of a scope any more. */
export async function endFeedLink(sync: AccountSync, scope: string): Promise<void> {
  if (!sync.userId) throw new Error('Nobody is signed in.');
  await askInTurn(sync, 'calendar_feed_off', scope);
  noteFeedToEnd(sync, scope, false);
}

/** Notes the link of a scope in the plan, or that it has none. */
export function setCalendarFeed(store: PlanStore, scope: string, link: string | null): void {
  const { [scope]: _, ...others } = store.data.settings.calendarFeeds ?? {};
  store.updateSettings({ calendarFeeds: link ? { ...others, [scope]: link } : others });
}

const toEndKey = ({ userId }: Pick<AccountSync, 'userId'>) => `orvane.feedsToEnd.${userId}`;

/**
 * The scopes whose links the person has turned off while the backend has not been told yet. They outlast the page: until
 * it is told, everybody who has such a link can read it.
 */
export function feedsToEnd(sync: AccountSync): string[] {
  const stored = readStoredJson<string[]>(toEndKey(sync));
  return Array.isArray(stored) ? stored : [];
}

/** Notes whether the link of a scope is still to be ended. */
export function noteFeedToEnd(sync: AccountSync, scope: string, isDue: boolean): void {
  const others = feedsToEnd(sync).filter((each) => each !== scope);
  const due = isDue ? [...others, scope] : others;
  if (due.length > 0) writeStoredJson(toEndKey(sync), due);
  else removeStoredKey(toEndKey(sync));
}
