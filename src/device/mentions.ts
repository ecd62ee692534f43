import { readStoredText, writeStoredText } from '#foundation/device-storage.ts';
import { mentionsOf } from '#plan/changes/comments.ts';
import type { SyncFacts } from '#plan/sync/sync-facts.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { localNotices } from './notices.ts';

/** The storage key for the notices of comments that this device has shown, or has found when it first looked. */
const toldKey = 'orvane.mentionsTold';
const lookAfterMs = 800;
/** What is older comes from a backup or the trash, and isn't news. */
const newsMs = 30 * 86_400_000;

/**
 * Shows new comments that mention the person under the bell, if the person wants that. Comments from before the first
 * check don't count as new.
 */
export function tellOfMentions({ data, me }: Pick<PlanStore, 'data' | 'me'>): void {
  const stored = readStoredText(toldKey);
  const told = stored ? stored.split(' ') : [];
  const found = mentionsOf(data, me, new Set(told));
  const isWanted = stored !== undefined && data.settings.noticeMention !== false;
  for (const { id, at, text, link = null } of isWanted ? found : []) {
    if (Date.parse(at) < Date.now() - newsMs) continue;
    localNotices.add({ id, type: 'mention', text, link, createdAt: at });
  }
  if (found.length || stored === undefined)
    writeStoredText(toldKey, [...told, ...found.map(({ id }) => id)].join(' '));
}

/**
 * Starts watching for mentions. Returns a function to call when the plan has changed without the store notifying its
 * listeners. A new device looks for the first time when it has the account's plan: what is in there is not new.
 */
export function watchMentions(
  store: Pick<PlanStore, 'data' | 'me' | 'subscribe'>,
  account: { readonly facts: Pick<SyncFacts, 'lastSyncedAt'> },
): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const look = () => {
    clearTimeout(timer);
    timer = setTimeout(() => {
      if (account.facts.lastSyncedAt) tellOfMentions(store);
    }, lookAfterMs);
  };
  store.subscribe(look);
  look();
  return look;
}
