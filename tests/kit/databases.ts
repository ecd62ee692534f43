import { IDBFactory } from 'fake-indexeddb';

/** A tab or worker that opens a database. It gets no more answers once it is closed. */
interface Opener {
  closed: boolean;
}

/** The databases of one browser. Transactions that have not finished are aborted when their tab is closed. */
export class Databases {
  readonly #factory = new IDBFactory();
  readonly #begun = new Map<IDBTransaction, Opener>();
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
      // It is committed as soon as its requests are done.
      transaction.commit = () => {};
      for (const end of ['complete', 'abort']) {
        transaction.addEventListener(end, () => this.#begun.delete(transaction));
      }
      if (this.failing > 0 && database.name === 'orvane.plan' && transaction.mode === 'readwrite') {
        this.failing--;
        queueMicrotask(() => abort(transaction));
      }
      return transaction;
    };
  }

  /** Aborts what is under way for a closed tab, as browsers do even if the tab has asked to commit it. */
  forget(opener: Opener): void {
    for (const [transaction, one] of this.#begun) if (one === opener) abort(transaction);
  }

  /** Whether anything is being written to a database. */
  isWriting(name: string): boolean {
    return [...this.#begun.keys()].some(({ db, mode }) => db.name === name && mode === 'readwrite');
  }

  /** Aborts everything that is under way. */
  kill(): void {
    for (const transaction of this.#begun.keys()) abort(transaction);
  }
}

function abort(transaction: IDBTransaction): void {
  try {
    transaction.abort();
  } catch {
    // The transaction was already committed.
  }
}
