import type { IsoTime } from '#foundation/basic-types.ts';
import type { SharedRecord } from '#plan/sync/share-state.ts';

/** What a person does to a shared record. A field without a value is taken off. */
export interface RecordChange {
  readonly data?: { readonly [field: string]: unknown };
  /** Null brings a deleted record back. */
  readonly deletedAt?: IsoTime | null;
}

interface OpenRecord {
  /** What the account has not confirmed yet, in the order in which it was done. */
  readonly changes: RecordChange[];
  /** Ends when the last of them has been written, or could not be. */
  last: Promise<unknown>;
}

type RecordKey = Pick<SharedRecord, 'share_id' | 'record_id'>;

const keyOf = ({ share_id, record_id }: RecordKey): string => `${share_id} ${record_id}`;

function withChanges(record: SharedRecord, changes: readonly RecordChange[]): SharedRecord {
  const data = Object.assign({}, record.data, ...changes.map((change) => change.data));
  const { deletedAt = record.deleted_at } =
    changes.findLast((change) => change.deletedAt !== undefined) ?? {};
  return { ...record, data, deleted_at: deletedAt };
}

/**
 * What the person has just done to shared records, until the account has confirmed it.
 *
 * It shows at once, laid over the records as the account has them. Each record is written by one request at a time, so
 * that every write goes on from what the one before has brought back. One that fails takes back nothing but itself.
 */
export class RecordWrites {
  readonly #open = new Map<string, OpenRecord>();
  #added: SharedRecord[] = [];

  /** The records of a share as the person sees them, from those that the account has. */
  shown(shareId: string, records: readonly SharedRecord[]): readonly SharedRecord[] {
    const added = this.#added.filter(
      (one) => one.share_id === shareId && !records.some((record) => record.record_id === one.record_id),
    );
    if (this.#open.size === 0 && added.length === 0) return records;
    return [...records, ...added].map((record) => {
      const open = this.#open.get(keyOf(record));
      return open ? withChanges(record, open.changes) : record;
    });
  }

  /** Shows a change from now on, until `write` has run, which waits for all earlier writes of the record. */
  async change<Result>(
    record: RecordKey,
    change: RecordChange,
    write: () => Promise<Result>,
  ): Promise<Result> {
    const key = keyOf(record);
    const open = this.#open.get(key) ?? { changes: [], last: Promise.resolve() };
    this.#open.set(key, open);
    open.changes.push(change);
    const written = open.last.then(write).finally(() => {
      open.changes.splice(open.changes.indexOf(change), 1);
      if (open.changes.length === 0) this.#open.delete(key);
    });
    open.last = written.catch(() => {});
    return written;
  }

  /** Shows a new record from now on, until `write` has run. */
  async add<Result>(record: SharedRecord, write: () => Promise<Result>): Promise<Result> {
    this.#added.push(record);
    try {
      return await this.change(record, {}, write);
    } finally {
      this.#added = this.#added.filter((other) => other !== record);
    }
  }
}
