import type { AccountSync } from '#cloud/engines.ts';
import { Signal } from '#foundation/signals.ts';
import { onLeavePage } from '#shell/shell-state.ts';

/** The last loaded state of a list, and the account to which it belongs. */
interface Known<Item> {
  readonly userId: AccountSync['userId'];
  readonly items?: readonly Item[] | undefined;
  readonly hasFailed?: boolean;
}

/**
 * A list that the backend stores for the account. It is loaded again on each visit to a page that shows it. Until then,
 * the previous state is shown.
 */
export class AccountList<Item extends { readonly id: string }> {
  readonly #procedure: string;
  readonly #body: object;
  readonly #known = new Signal<Known<Item> | undefined>(undefined);
  /** Set while the list is being loaded, with the account for which it is. */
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

  /** The list, or undefined while it hasn't been loaded yet. */
  items(sync: AccountSync): readonly Item[] | undefined {
    return this.#knownTo(sync)?.items;
  }

  /** Whether the last attempt to load the list has failed. */
  hasFailed(sync: AccountSync): boolean {
    return this.#knownTo(sync)?.hasFailed === true;
  }

  /** Forgets the list, so that the next page that shows it loads it again. */
  forget(): void {
    this.#known.value = undefined;
    this.#loading = undefined;
  }

  /** Loads the list, unless that has happened on this visit. */
  need(sync: AccountSync): void {
    if (this.#isOld || !this.#knownTo(sync)) void this.load(sync);
  }

  /**
   * Loads the list again, unless that is already in progress. The previous state is kept until then, and also if
   * loading fails.
   */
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

  /** Changes an item in the local copy. */
  change(sync: AccountSync, id: string, changes: Partial<Item>): void {
    this.#replace(sync, (items) => items.map((item) => (item.id === id ? { ...item, ...changes } : item)));
  }

  /** Removes an item from the local copy. */
  remove(sync: AccountSync, id: string): void {
    this.#replace(sync, (items) => items.filter((item) => item.id !== id));
  }

  #replace(sync: AccountSync, next: (items: readonly Item[]) => readonly Item[]): void {
    const known = this.#knownTo(sync);
    if (known?.items) this.#known.value = { ...known, items: next(known.items) };
  }
}
