import { SupabaseError } from '#cloud/backend-error.ts';
import { unsentPrefix } from '#cloud/share-storage.ts';
import { readStoredJson, removeStoredKey, storedKeys, writeStoredJson } from '#foundation/device-storage.ts';
import { randomId } from '#plan/document/ids.ts';
import { stableHash } from '#plan/sharing/stable-hash.ts';
import type { SharedRecord } from '#plan/sync/share-state.ts';
import type { RecordChange } from './record-writes.ts';

const firstWaitMs = 1_000;
const longestWaitMs = 15_000;

/** What a person did to a shared record, for as long as the account has not answered. */
export interface UnsentChange {
  readonly userId: string | null;
  readonly shareId: string;
  readonly recordId: string;
  readonly change: RecordChange;
  /** What the changed fields held before. */
  readonly over: Fields;
  /** The record itself, when it is new. */
  readonly added?: SharedRecord;
}

type Fields = { readonly [field: string]: unknown };

let count = 0;

/** Keeps a change on the device, where it outlives the page; gives the id under which it is there. */
export function keepUnsent(unsent: UnsentChange): string {
  const { data } = unsent.change;
  // Storage would forget which fields were taken off.
  const kept =
    data && Object.fromEntries(Object.entries(data).map(([field, value]) => [field, value ?? null]));
  const id = `${Date.now()}.${String(++count).padStart(6, '0')}.${randomId('u')}`;
  writeStoredJson(unsentPrefix + id, {
    ...unsent,
    change: { ...unsent.change, ...(kept && { data: kept }) },
  });
  return id;
}

export function forgetUnsent(id: string): void {
  removeStoredKey(unsentPrefix + id);
}

/** What earlier pages of somebody could not send, by the ids under which it is kept, oldest first. */
export function unsentOf(userId: string): [string, UnsentChange][] {
  return storedKeys(unsentPrefix)
    .sort()
    .flatMap((key) => {
      const unsent = readStoredJson<UnsentChange>(key);
      return unsent?.userId === userId ? [[key.slice(unsentPrefix.length), unsent]] : [];
    });
}

/** Whether some fields of a record hold these values. What is off or empty can also be absent. */
export function holds(data: object, values: Fields): boolean {
  const now = data as Fields;
  return Object.entries(values).every(
    ([field, value]) => stableHash(now[field] || null) === stableHash(value || null),
  );
}

const noAnswer = new Set([0, 502, 503, 504]);

/** Asks again, ever more seldom, until there is an answer, be it a refusal, or nobody waits for it any more. */
export async function untilAnswered<Answer>(
  ask: (isAgain: boolean) => Promise<Answer>,
  isWanted: () => boolean,
): Promise<Answer> {
  for (let wait = firstWaitMs, isAgain = false; ; wait = Math.min(wait * 2, longestWaitMs), isAgain = true) {
    try {
      return await ask(isAgain);
    } catch (error) {
      if (!(error instanceof SupabaseError && noAnswer.has(error.status)) || !isWanted()) throw error;
      await new Promise((done) => setTimeout(done, wait));
    }
  }
}
