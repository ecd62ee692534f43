import type { IsoTime } from '#foundation/basic-types.ts';
import type { SharedRecord } from '#plan/sharing/share-state.ts';

/** A change to a shared record. A field with the value undefined is removed. */
export interface SharedRecordChange {
  readonly data?: { readonly [field: string]: unknown };
  readonly deletedAt?: IsoTime;
}

interface OpenRecord {
  /** The changes that the account hasn't confirmed yet, in order. */
  readonly changes: SharedRecordChange[];
  /** Resolves when the last change has been written or has failed. */
  last: Promise<unknown>;
}

type RecordKey = Pick<SharedRecord, 'share_id' | 'record_id'>;

const keyOf = ({ share_id, record_id }: RecordKey): string => `${share_id} ${record_id}`;

function withChanges(record: SharedRecord, changes: readonly SharedRecordChange[]): SharedRecord {
  const data = Object.assign({}, record.data, ...changes.map((change) => change.data));
  const { deletedAt = record.deleted_at } =
    changes.findLast((change) => change.deletedAt !== undefined) ?? {};
  return { ...record, data, deleted_at: deletedAt };
}

/**
 * The person's recent changes to shared records, until the account has confirmed them.
 *
 * They are shown at once, on top of the records from the account. Each record has only one write at a time, so that
 * every write is based on the result of the previous one. If a write fails, only that change is reverted.
 */
export class RecordWrites {
  readonly #open = new Map<string, OpenRecord>();
  #added: SharedRecord[] = [];

  /** The records of a share as the person sees them, based on those from the account. */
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

  /** Whether a change of a record hasn't been answered yet. */
  isOpen(record: RecordKey): boolean {
    return this.#open.has(keyOf(record));
  }

  /** Shows a change until `write` has finished. `write` is called after all earlier writes of the record. */
  async change<Result>(
    record: RecordKey,
    change: SharedRecordChange,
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

  /** Shows a new record until `write` has finished. */
  async add<Result>(record: SharedRecord, write: () => Promise<Result>): Promise<Result> {
    this.#added.push(record);
    try {
      return await this.change(record, {}, write);
    } finally {
      this.#added = this.#added.filter((other) => other !== record);
    }
  }
}
