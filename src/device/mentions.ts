import { readStoredText, writeStoredText } from '#foundation/device-storage.ts';
import { mentionsOf } from '#plan/changes/comments.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { localNotices } from './notices.ts';

/** When the last comment was written that this device has told of. */
const seenKey = 'orvane.mentionSeen';
const lookAfterMs = 800;

/** Puts new comments that call the person under the bell. What was written before the first look is not new. */
export function tellOfMentions({ data, me }: Pick<PlanStore, 'data' | 'me'>): void {
  const seen = readStoredText(seenKey);
  const found = seen ? mentionsOf(data, me, seen) : [];
  for (const { id, at, text, link = null } of found) {
    localNotices.add({ id, type: 'mention', text, link, createdAt: at });
  }
  const last = found.at(-1)?.at ?? seen ?? new Date().toISOString();
  if (last !== seen) writeStoredText(seenKey, last);
}

/** Tells of mentions from now on. Gives what has them looked for when the plan has changed without a word. */
export function watchMentions(store: PlanStore): () => void {
  let isDue = false;
  const look = () => {
    if (isDue) return;
    isDue = true;
    setTimeout(() => {
      isDue = false;
      tellOfMentions(store);
    }, lookAfterMs);
  };
  store.subscribe(look);
  look();
  return look;
}
