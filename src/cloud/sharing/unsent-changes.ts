import { SupabaseError } from '#cloud/backend-error.ts';
import { withLock } from '#cloud/named-locks.ts';
import { readStoredJson, removeStoredKey, storedKeys, writeStoredJson } from '#foundation/device-storage.ts';
import { randomId } from '#plan/document/ids.ts';
import type { SharedRecord } from '#plan/sharing/share-state.ts';
import { stableHash } from '#plan/sharing/stable-hash.ts';
import type { RecentPlace } from '#store/recent-changes.ts';
import { untilNextTry } from './next-try.ts';
import type { SharedRecordChange } from './record-writes.ts';
import { unsentPrefix } from './share-storage.ts';

const firstWaitMs = 1_000;
const longestWaitMs = 15_000;

/** A change to a shared record that the account hasn't answered yet. */
export interface UnsentChange {
  readonly userId: string | null;
  readonly shareId: string;
  readonly recordId: string;
  readonly change: SharedRecordChange;
  /** The previous values of the changed fields. */
  readonly over: Fields;
  /** The record itself, if it is new. */
  readonly added?: SharedRecord;
}

type Fields = { readonly [field: string]: unknown };

/** The name of the lock that a tab holds while it is sending. */
const lockOf = (tab: string): string => `orvane.shares.unsent.${tab}`;
const tabOf = (id: string): string => id.split('.').at(-1) ?? '';

/**
 * The changes of this browser's tabs that still have to be sent. They are stored at once, in the same place as the
 * latest changes of the plan, so they survive closing the page and killing the browser. They are also in
 * `localStorage`, because signing out checks there, and because older builds store theirs only there.
 */
export class UnsentChanges {
  readonly #place: RecentPlace;
  readonly #tab = randomId('u');
  #count = 0;
  /** The changes that this tab is sending, by their ids. */
  readonly #sending = new Set<string>();
  /** Releases the lock, so that other tabs can send what this one has left. */
  #letGo: (() => void) | undefined;
  /** The tabs whose end this one is waiting for, to send what they have left. */
  readonly #awaited = new Set<string>();

  constructor(place: RecentPlace) {
    this.#place = place;
  }

  /** Stores a change that this tab is about to send, and returns its id. */
  keep(unsent: UnsentChange): string {
    const { data } = unsent.change;
    // JSON leaves out undefined values, so removed fields are stored as null.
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

  /** To be called when sending a change has ended. If there was no answer, the change is kept and sent again later. */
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

  /** Sends what closed tabs have left. If several tabs offer to do this, only one does. */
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

  /** The unsent changes of a person in this browser, by their ids, oldest first. */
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

/** Whether some fields of a record have these values. A field that is false or empty can also be missing. */
export function holds(data: object, values: Fields): boolean {
  const now = data as Fields;
  return Object.entries(values).every(
    ([field, value]) => stableHash(now[field] || null) === stableHash(value || null),
  );
}

const noAnswer = new Set([0, 502, 503, 504]);

/**
 * Repeats a request with growing pauses until there is an answer, which can be a refusal, or until nobody is waiting
 * for it any more.
 */
export async function untilAnswered<Answer>(
  ask: (isAgain: boolean) => Promise<Answer>,
  isWanted: () => boolean,
): Promise<Answer> {
  for (let wait = firstWaitMs, isAgain = false; ; wait = Math.min(wait * 2, longestWaitMs), isAgain = true) {
    try {
      return await ask(isAgain);
    } catch (error) {
      if (!(error instanceof SupabaseError && noAnswer.has(error.status)) || !isWanted()) throw error;
      await untilNextTry(wait);
    }
  }
}
