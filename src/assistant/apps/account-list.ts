import type { AccountSync } from '#cloud/engines.ts';
import { Remembered } from '#foundation/reads.ts';
import { onLeavePage } from '#shell/cells.ts';

/** What is known of a list, and of whom. */
interface Known<Item> {
  readonly userId: AccountSync['userId'];
  readonly items?: readonly Item[] | undefined;
  readonly hasFailed?: boolean;
}

/**
 * A list that the backend keeps for the account. It is asked for on each visit to a page that shows it, and what was known
 * before stands there until it comes.
 */
export class AccountList<Item extends { readonly id: string }> {
  readonly #procedure: string;
  readonly #body: object;
  readonly #known = new Remembered<Known<Item> | undefined>(undefined);
  /** Whose list is on its way. */
  #loading: Known<Item> | undefined;
  #isOld = false;

  constructor(procedure: string, body: object = {}) {
    this.#procedure = procedure;
    this.#body = body;
    onLeavePage(() => {
      this.#isOld = true;
    });
  }

  #knownTo({ userId }: AccountSync): Known<Item> | undefined {
    const known = this.#known.value;
    return known?.userId === userId ? known : undefined;
  }

  /** The list, as soon as it has come. */
  items(sync: AccountSync): readonly Item[] | undefined {
    return this.#knownTo(sync)?.items;
  }

  /** Whether it could not be had the last time. */
  hasFailed(sync: AccountSync): boolean {
    return this.#knownTo(sync)?.hasFailed === true;
  }

  /** Has the list come when it is asked for next. */
  forget(): void {
    this.#known.value = undefined;
    this.#loading = undefined;
  }

  /** Asks for the list unless it was asked for on this visit. */
  need(sync: AccountSync): void {
    if (this.#isOld || !this.#knownTo(sync)) void this.load(sync);
  }

  /** Asks for the list anew, unless it is on its way. What is known holds until it comes, and when it doesn't. */
  async load(sync: AccountSync): Promise<void> {
    const { userId } = sync;
    if (this.#loading && this.#loading.userId === userId) return;
    const loading: Known<Item> = { userId };
    this.#loading = loading;
    this.#isOld = false;
    const answer = await sync.rest('POST', `rpc/${this.#procedure}`, this.#body).catch(() => undefined);
    if (this.#loading !== loading) return;
    this.#loading = undefined;
    this.#known.value = Array.isArray(answer)
      ? { userId, items: answer }
      : { userId, items: this.items(sync), hasFailed: true };
  }

  /** Notes what has changed about one of them. */
  change(sync: AccountSync, id: string, changes: Partial<Item>): void {
    this.#replace(sync, (items) => items.map((item) => (item.id === id ? { ...item, ...changes } : item)));
  }

  /** Takes one off the list. */
  remove(sync: AccountSync, id: string): void {
    this.#replace(sync, (items) => items.filter((item) => item.id !== id));
  }

  #replace(sync: AccountSync, next: (items: readonly Item[]) => readonly Item[]): void {
    const known = this.#knownTo(sync);
    if (known?.items) this.#known.value = { ...known, items: next(known.items) };
  }
}
