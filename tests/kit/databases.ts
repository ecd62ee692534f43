import { IDBFactory } from 'fake-indexeddb';

/** Whoever opens a database: it gets no answers any more once it is closed. */
interface Opener {
  closed: boolean;
}

/** The databases of one browser. What a tab has begun and not committed ends with it. */
export class Databases {
  readonly #factory = new IDBFactory();
  readonly #begun = new Map<IDBTransaction, Opener>();
  /** What a tab has asked to be committed: that is done whether or not the tab is still there. */
  readonly #handedOver = new Set<IDBTransaction>();
  /** How many of the next writes of a plan fail. */
  failing = 0;

  open(opener: Opener, name: string, version: number): IDBOpenDBRequest {
    if (opener.closed) return {} as IDBOpenDBRequest;
    const opening = this.#factory.open(name, version);
    opening.addEventListener('success', () => this.#watch(opening.result, opener));
    return opening;
  }

  #watch(database: IDBDatabase, opener: Opener): void {
    const begin = database.transaction.bind(database);
    database.transaction = (...given) => {
      if (opener.closed) throw new Error('The tab is closed.');
      const transaction = begin(...given);
      this.#begun.set(transaction, opener);
      transaction.commit = () => this.#handedOver.add(transaction);
      for (const end of ['complete', 'abort']) {
        transaction.addEventListener(end, () => this.#end(transaction));
      }
      if (this.failing > 0 && database.name === 'orvane.plan' && transaction.mode === 'readwrite') {
        this.failing--;
        queueMicrotask(() => abort(transaction));
      }
      return transaction;
    };
  }

  #end(transaction: IDBTransaction): void {
    this.#begun.delete(transaction);
    this.#handedOver.delete(transaction);
  }

  /** Ends what a closed tab has not committed. */
  forget(opener: Opener): void {
    for (const [transaction, one] of this.#begun)
      if (one === opener && !this.#handedOver.has(transaction)) abort(transaction);
  }

  /** Whether something is on its way into a database. */
  isWriting(name: string): boolean {
    return [...this.#begun.keys()].some(({ db, mode }) => db.name === name && mode === 'readwrite');
  }

  /** Ends everything that is under way. */
  kill(): void {
    for (const transaction of this.#begun.keys()) abort(transaction);
  }
}

function abort(transaction: IDBTransaction): void {
  try {
    transaction.abort();
  } catch {
    // It has been committed.
  }
}
