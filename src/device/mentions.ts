import { readStoredText, writeStoredText } from '#foundation/device-storage.ts';
import { mentionsOf } from '#plan/changes/comments.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { localNotices } from './notices.ts';

/** The storage key for the time of the last comment that was reported on this device. */
const seenKey = 'orvane.mentionSeen';
const lookAfterMs = 800;

/**
 * Shows new comments that mention the person under the bell, if the person wants that. Comments from before the first
 * check don't count as new.
 */
export function tellOfMentions({ data, me }: Pick<PlanStore, 'data' | 'me'>): void {
  const seen = readStoredText(seenKey);
  const found = seen ? mentionsOf(data, me, seen) : [];
  const wanted = data.settings.noticeMention === false ? [] : found;
  for (const { id, at, text, link = null } of wanted) {
    localNotices.add({ id, type: 'mention', text, link, createdAt: at });
  }
  const last = found.at(-1)?.at ?? seen ?? new Date().toISOString();
  if (last !== seen) writeStoredText(seenKey, last);
}

/**
 * Starts watching for mentions. Returns a function to call when the plan has changed without the store notifying its
 * listeners.
 */
export function watchMentions(store: PlanStore): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const look = () => {
    clearTimeout(timer);
    timer = setTimeout(() => tellOfMentions(store), lookAfterMs);
  };
  store.subscribe(look);
  look();
  return look;
}
