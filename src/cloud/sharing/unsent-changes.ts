import { SupabaseError } from '#cloud/backend-error.ts';
import { withLock } from '#cloud/named-locks.ts';
import { unsentPrefix } from '#cloud/share-storage.ts';
import { readStoredJson, removeStoredKey, storedKeys, writeStoredJson } from '#foundation/device-storage.ts';
import { randomId } from '#plan/document/ids.ts';
import { stableHash } from '#plan/sharing/stable-hash.ts';
import type { SharedRecord } from '#plan/sync/share-state.ts';
import type { RecentPlace } from '#store/recent-list.ts';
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

/** Names the lock that a tab has for as long as it sends. */
const lockOf = (tab: string): string => `orvane.shares.unsent.${tab}`;
const tabOf = (id: string): string => id.split('.').at(-1) ?? '';

/**
 * What the tabs of this browser have yet to send. It is written down at once, beside what was just changed in the plan,
 * and outlives both the page and a killed browser. The small storage has it as well: signing out looks there, and
 * earlier builds left theirs there alone.
 */
export class UnsentChanges {
  readonly #place: RecentPlace;
  readonly #tab = randomId('u');
  #count = 0;
  /** What this tab is sending, by the ids under which it is kept. */
  readonly #sending = new Set<string>();
  /** Lets others see to what this tab has left. */
  #letGo: (() => void) | undefined;
  /** The tabs that this one waits for, should they end before they have sent everything. */
  readonly #awaited = new Set<string>();

  constructor(place: RecentPlace) {
    this.#place = place;
  }

  /** Keeps a change that this tab is about to send; gives the id under which it is there. */
  keep(unsent: UnsentChange): string {
    const { data } = unsent.change;
    // Storage would forget which fields were taken off.
    const whole =
      data && Object.fromEntries(Object.entries(data).map(([field, value]) => [field, value ?? null]));
    const kept = { ...unsent, change: { ...unsent.change, ...(whole && { data: whole }) } };
    const id = `${Date.now()}.${String(++this.#count).padStart(6, '0')}.${this.#tab}`;
    if (this.#sending.size === 0) this.#holdLock();
    this.#sending.add(id);
    writeStoredJson(unsentPrefix + id, kept);
    this.#place.write(unsentPrefix + id, JSON.stringify(kept));
    return id;
  }

  #holdLock(): void {
    const untilSent = () =>
      new Promise<void>((done) => {
        if (this.#sending.size === 0) done();
        else this.#letGo = done;
      });
    void withLock(lockOf(this.#tab), untilSent).catch(() => {});
  }

  /** Ends the sending of a change. One that nobody has answered is kept, and taken up again later. */
  end(id: string, isAnswered: boolean): void {
    this.#sending.delete(id);
    if (isAnswered) {
      removeStoredKey(unsentPrefix + id);
      this.#place.write(unsentPrefix + id, undefined);
    }
    if (this.#sending.size > 0) return;
    this.#letGo?.();
    this.#letGo = undefined;
  }

  /** Sends what tabs have left that ended before they could. Of several tabs that offer to, one does. */
  async takeOver(
    userId: string,
    send: (unsent: UnsentChange, id: string) => Promise<unknown>,
  ): Promise<void> {
    const ids = [...(await this.#of(userId)).keys()].filter((id) => !this.#sending.has(id));
    for (const tab of new Set(ids.map(tabOf))) {
      if (this.#awaited.has(tab)) continue;
      this.#awaited.add(tab);
      const sendAll = async () => {
        const left = [...(await this.#of(userId))].filter(([id]) => tabOf(id) === tab && ids.includes(id));
        await Promise.all(left.map(([id, unsent]) => send(unsent, id)));
      };
      void withLock(lockOf(tab), sendAll)
        .catch(() => {})
        .finally(() => this.#awaited.delete(tab));
    }
  }

  /** What somebody has not sent from this browser, by the ids under which it is kept, oldest first. */
  async #of(userId: string): Promise<Map<string, UnsentChange>> {
    const texts = await this.#place.readAll().catch(() => new Map<string, string>());
    const kept = new Map(storedKeys(unsentPrefix).map((key) => [key, readStoredJson<UnsentChange>(key)]));
    for (const [key, text] of texts) if (key.startsWith(unsentPrefix)) kept.set(key, JSON.parse(text));
    const sorted = [...kept].sort(([one], [other]) => (one < other ? -1 : 1));
    return new Map(
      sorted.flatMap(([key, unsent]) =>
        unsent?.userId === userId ? [[key.slice(unsentPrefix.length), unsent]] : [],
      ),
    );
  }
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
