import { SupabaseError } from '#cloud/backend-error.ts';
import type { BoardKind } from '#foundation/basic-types.ts';
import { recordById } from '#foundation/records.ts';
import { isCustomAssigneeRef } from '#plan/document/assignees.ts';
import type { Note } from '#plan/document/note-types.ts';
import type { Task } from '#plan/document/task-types.ts';
import { soundRecords } from '#plan/intake/share-fields.ts';
import { mergeSharedLanes } from '#plan/sharing/merge-lanes.ts';
import { stableHash } from '#plan/sharing/stable-hash.ts';
import { type PushedRecord, type Share, type SharedRecord, shareLookPart } from '#plan/sync/share-state.ts';
import type { LocalRecord, LocalRecords } from './plan-records.ts';
import { recordPath } from './record-operations.ts';
import { type ShareOperations, sharePathSince } from './share-operations.ts';
import { applyToPlan, noteToPlan, writtenAt } from './take-in.ts';
import { unassignOffList } from './unassign.ts';

const overlapMs = 10_000;
const wantsRows = 'return=representation';
const deletedMark = 'gone';
const newRecords = 'shared_records?on_conflict=share_id,record_id';
const wantsNewRows = `resolution=ignore-duplicates,${wantsRows}`;
const wantsOverwrittenRows = `resolution=merge-duplicates,${wantsRows}`;

/** How much goes out in one request, in records and in characters. */
const batchLimit = 200;
const batchLength = 500_000;
/** What can't go out together goes side by side. */
const requestsAtOnce = 6;
/** The most rows that an account gives in one answer. */
const answerLimit = 1000;

/** Asks the account, and fails when the person has left it since. */
export type Ask = (method: string, path: string, body?: unknown, prefer?: string) => Promise<unknown>;

/** What the account did not take as it is: it is not sent again before it changes. */
const refused = new WeakSet<object>();

/**
 * What was on its share already when it was to be added there. The next pass hears of it, unless it can't be read: then
 * it is written over.
 */
const found = new Set<string>();

/** Whether the account does not take something as it is, while it takes others. */
const isRefusal = (error: unknown): boolean =>
  error instanceof SupabaseError && [400, 413, 422].includes(error.status);

/** The last revision in which others changed what a row still holds. */
const lastOfOthers = ({ member_revs: revs }: SharedRecord): number =>
  Math.max(0, ...Object.values(revs ?? {}));

const fingerprints = new WeakMap<object, string>();

/** The fingerprint of what the plan has for a record, which stays the same object while nothing changes. */
function fingerprintOf(data: object): string {
  const fingerprint = fingerprints.get(data) ?? stableHash(data);
  fingerprints.set(data, fingerprint);
  return fingerprint;
}

/** Does the same for each of several, a few at a time. Fails only after all that was begun has ended. */
async function fewAtOnce<Item>(items: Iterable<Item>, work: (item: Item) => Promise<void>): Promise<void> {
  const left = [...items].values();
  const workOff = async () => {
    for (const item of left) await work(item);
  };
  const ends = await Promise.allSettled(Array.from({ length: requestsAtOnce }, workOff));
  for (const end of ends) if (end.status === 'rejected') throw end.reason;
}

/** Reads all rows of a table, the oldest first. */
export async function readWhole<Row extends { id: string; created_at: string }>(
  ask: Ask,
  table: string,
): Promise<Row[]> {
  const rows: Row[] = [];
  for (;;) {
    const last = rows.at(-1);
    const rest = last ? `&id=gt.${encodeURIComponent(last.id)}` : '';
    const answer = await ask('GET', `${table}?select=*&order=id&limit=${answerLimit}${rest}`);
    rows.push(...((answer ?? []) as Row[]));
    if (!Array.isArray(answer) || answer.length < answerLimit) break;
  }
  return rows.sort((one, other) => Date.parse(one.created_at) - Date.parse(other.created_at));
}

/** Reads what has changed of a share's records since this was last asked, some of it again. */
export async function readChanged(
  { st }: ShareOperations,
  ask: Ask,
  shareId: string,
): Promise<SharedRecord[]> {
  const cursor = st.cursor[shareId];
  let since = cursor && new Date(Date.parse(cursor) - overlapMs).toISOString();
  const all = `shared_records?share_id=eq.${encodeURIComponent(shareId)}&select=*&order=updated_at&limit=${answerLimit}`;
  const rows: unknown[] = [];
  for (;;) {
    const path: string = since ? `${all}&updated_at=gt.${encodeURIComponent(since)}` : all;
    const answer = ((await ask('GET', path)) ?? []) as SharedRecord[];
    rows.push(...answer);
    since = answer.at(-1)?.updated_at;
    if (answer.length < answerLimit || !since) return soundRecords(rows);
  }
}

/** Notes that these records of a share are known. */
export function moveCursor({ st }: ShareOperations, shareId: string, rows: readonly SharedRecord[]): void {
  for (const { updated_at: at } of rows) {
    if (at > (st.cursor[shareId] ?? '')) st.cursor[shareId] = at;
  }
}

/**
 * Brings one share of the owner in step with their plan: takes in what the others did, then writes what the plan has.
 *
 * All devices of the owner do this. What one of them has written is no news for the plan: it got to the account with the
 * plan before it got to the share, so that the next pass of the others finds it in theirs.
 */
export class ShareMirror {
  readonly #engine: ShareOperations;
  readonly #ask: Ask;
  readonly #id: string;
  readonly #pushed: Record<string, PushedRecord>;
  readonly #base: Record<string, SharedRecord['data']>;
  /** What another device of the owner has just written otherwise than the plan here has it. */
  readonly #onItsWay = new Set<string>();
  /** Whether something could not be written yet. */
  hasLeft = false;

  constructor(engine: ShareOperations, ask: Ask, shareId: string) {
    const { st } = engine;
    this.#engine = engine;
    this.#ask = ask;
    this.#id = shareId;
    st.pushed[shareId] ??= {};
    st.base[shareId] ??= {};
    this.#pushed = st.pushed[shareId];
    this.#base = st.base[shareId];
  }

  async run(share: Share, name: string): Promise<void> {
    const { board_kind: kind = 'list' } = share;
    if (kind !== 'notebook' && kind !== 'view') this.#takeLook(share, kind);
    unassignOffList(this.#engine, this.#id);
    await this.#writeMeta(share, name);
    if (await this.#takeRecords(share)) {
      // What has come into the plan gets to the owner's other devices before they read what is written next.
      await this.#engine.sync.run();
      if (this.#engine.sync.status.state !== 'synced') {
        this.hasLeft = true;
        return;
      }
    }
    const records = this.#engine.localRecords(share);
    await this.#writeNew(records);
    await fewAtOnce(records, async ([id, record]) => {
      if (refused.has(record.data)) return;
      const isDone = await this.#unlessRefused(async () => {
        await this.#write(id, record);
        return true;
      });
      if (!isDone) refused.add(record.data);
    });
    await this.#deleteOthers(records);
  }

  /** Passes over what the account refuses, so that all else goes on. */
  async #unlessRefused<Result>(work: () => Promise<Result>): Promise<Result | undefined> {
    return work().catch((error) => {
      if (!isRefusal(error)) throw error;
      this.#engine.noteFailure(error);
      return undefined;
    });
  }

  /** Takes over columns and look where a co-owner has changed them. */
  #takeLook({ object_id: id, meta }: Share, kind: BoardKind): void {
    const { st, store, me } = this.#engine;
    store.healRowCopies(kind, id);
    const { lanes, look } = shareLookPart(meta ?? {});
    const isOfOther = look.by !== undefined && look.by !== me;
    if (isOfOther && stableHash({ lanes, look }) !== st.metaBase?.[this.#id]) {
      const base = st.lanesBase?.[this.#id];
      const own = this.#engine.metaFor(kind, id).lanes ?? [];
      store.applySharedLook(kind, id, base ? mergeSharedLanes(base, own, lanes) : lanes, look);
    }
  }

  async #writeMeta(share: Share, name: string): Promise<void> {
    const { board_kind: kind = 'list', object_id, name: oldName, meta: old } = share;
    const engine = this.#engine;
    const assignees = old?.assignees;
    const meta = { ...engine.metaFor(kind, object_id), ...(assignees && { assignees }) };
    if (name !== oldName || stableHash(meta) !== stableHash(old ?? {})) {
      const answer = await this.#unlessRefused(async () => {
        const rows = await this.#ask('PATCH', sharePathSince(share), { name, meta }, wantsRows);
        return (rows ?? []) as Share[];
      });
      // A co-owner was quicker: the next pass takes over first what they have arranged.
      if (answer?.length === 0) this.hasLeft = true;
      if (!answer?.[0]) return;
      engine.changeShare(this.#id, { name, meta, rev: answer[0].rev });
    }
    const look = shareLookPart(meta);
    engine.st.metaBase = { ...engine.st.metaBase, [this.#id]: stableHash(look) };
    engine.st.lanesBase = { ...engine.st.lanesBase, [this.#id]: look.lanes };
  }

  /** Takes in what has changed, and tells whether the plan has. */
  async #takeRecords(share: Share): Promise<boolean> {
    const engine = this.#engine;
    const rows = await readChanged(engine, this.#ask, this.#id);
    const local = engine.localRecords(share);
    let hasTaken = await this.#takeMissed(share, local);
    for (const row of rows) {
      const { record_id: id, rev, data, deleted_at, updated_by: by } = row;
      const known = this.#pushed[id];
      if (known?.rev === rev) continue;
      const fp = deleted_at ? deletedMark : stableHash(data);
      const next: PushedRecord = { ...known, fp, rev };
      if (by === engine.me) {
        const mine = local.get(id);
        if ((mine ? fingerprintOf(mine.data) : deletedMark) !== fp) this.#onItsWay.add(id);
        if (!deleted_at && !this.#base[id] && !this.#inPlan(id)) next.waiting = true;
        // Somebody may have written there just before another device of the owner deleted it.
        if (deleted_at) next.missed ??= '';
      } else if (by && this.#takeRecord(share, row, local.has(id))) {
        hasTaken = true;
        delete next.missed;
      } else if (by && !local.has(id) && !deleted_at) next.missed = by;
      this.#pushed[id] = next;
      if (next.missed !== undefined) continue;
      this.#base[id] = data;
      next.seen = lastOfOthers(row);
    }
    moveCursor(engine, this.#id, rows);
    return hasTaken;
  }

  /** The last revision of others that the plan has of something. */
  #seenOf(id: string): number {
    return this.#inPlan(id)?.sharedSeen?.[this.#id] ?? 0;
  }

  /**
   * Whether others did something that the plan does not have: while it lacked the thing, or before the owner deleted that
   * on one device and another had it back which had heard of less.
   */
  #isBehind(id: string): boolean {
    const { missed, seen = 0 } = this.#pushed[id] ?? {};
    return missed !== undefined || this.#seenOf(id) < seen;
  }

  /** Takes in what others did to something, where it has come back into the plan without that. */
  async #takeMissed(share: Share, local: LocalRecords): Promise<boolean> {
    let hasTaken = false;
    for (const [id, { missed = '', seen = 0, ...known }] of Object.entries(this.#pushed)) {
      if (!local.has(id) || !this.#isBehind(id)) continue;
      const [row] = ((await this.#ask('GET', recordPath(this.#id, id))) ?? []) as SharedRecord[];
      if (!row) continue;
      // The plan did not go on from what this device knows.
      if (this.#seenOf(id) < seen) delete this.#base[id];
      // It was the owner who deleted it, and who has it back.
      const asLeft = { ...row, updated_by: missed || (row.member_id ?? ''), deleted_at: null };
      if (this.#takeRecord(share, asLeft, true)) hasTaken = true;
      this.#pushed[id] = known;
      this.#base[id] = row.data;
    }
    return hasTaken;
  }

  /** Leaves for the next pass what somebody else has added, or has changed since another device of the owner did. */
  #noteFound(id: string): void {
    found.add(`${this.#id} ${id}`);
    this.#onItsWay.add(id);
    this.hasLeft = true;
  }

  #inPlan(id: string): Task | Note | undefined {
    const { tasks, notes } = this.#engine.store.data;
    return recordById(tasks, id) ?? recordById(notes, id);
  }

  #isBuried(id: string): boolean {
    return Object.hasOwn(this.#engine.store.data.tombs ?? {}, id);
  }

  /**
   * Takes in what somebody else did, unless another device has, or the owner has taken the thing away from what is
   * shared. Tells whether it did.
   */
  #takeRecord(share: Share, row: SharedRecord, isShared: boolean): boolean {
    const engine = this.#engine;
    const { store } = engine;
    const { record_id: id, rev, deleted_at: deletedAt, member_revs: revs } = row;
    const known = this.#inPlan(id);
    const base = this.#base[id];
    const seen = this.#seenOf(id);
    const isNews = revs ? (field: string) => (revs[field] ?? 0) > seen : undefined;
    const isNew = !base && !known && !this.#isBuried(id) && !deletedAt;
    const isPage = share.board_kind === 'notebook';
    if (seen >= rev || (row.kind === 'note') !== isPage) return false;
    const asAuthor = <Result>(work: () => Result) =>
      store.asActor(engine.authorOf(share, row.updated_by), work, writtenAt(row));
    // Whoever deleted a task may have taken that back; here, and not where it is shared with others.
    const wasDeleted = isNews ? seen > 0 && isNews('deleted_at') : this.#wasDeleted(row);
    const isBack = !isShared && !deletedAt && wasDeleted && asAuthor(() => store.returnSharedTask(id));
    if (!isShared && !isNew && !isBack) return false;
    if (row.kind === 'note') {
      if (deletedAt) return false;
      noteToPlan(engine, share, row, base, isNews);
    } else {
      // Should it come back, it has what was done to it before it was deleted.
      if (!deletedAt || isNews) applyToPlan(engine, share, row, isBack && !isNews ? undefined : base, isNews);
      if (deletedAt) asAuthor(() => store.releaseSharedTask(id));
    }
    const sharedSeen = { ...this.#inPlan(id)?.sharedSeen, [this.#id]: rev };
    if (isPage) store.updateNote(id, { sharedSeen });
    else store.updateTask(id, { sharedSeen });
    return true;
  }

  /** Whether an old record was deleted before: as this device knows it, or by the time at which the plan lost it. */
  #wasDeleted({ record_id: id, updated_at: at }: SharedRecord): boolean {
    const releasedAt = recordById(this.#engine.store.data.tasks, id)?.releasedAt;
    return this.#pushed[id]?.fp === deletedMark || Boolean(releasedAt && at > releasedAt);
  }

  async #write(id: string, { kind, data }: LocalRecord): Promise<void> {
    const known = this.#pushed[id];
    const fp = fingerprintOf(data);
    if (known?.fp === fp) return;
    // What others did is taken in first, should it have come back without that during this pass.
    if (this.#onItsWay.has(id) || this.#isBehind(id)) {
      this.hasLeft = true;
      return;
    }
    const sent = { data, deleted_at: null };
    const wantsNew = found.has(`${this.#id} ${id}`) ? wantsOverwrittenRows : wantsNewRows;
    const answer = await (known
      ? this.#ask('PATCH', `${recordPath(this.#id, id)}&rev=eq.${known.rev}`, sent, wantsRows)
      : this.#ask('POST', newRecords, { share_id: this.#id, record_id: id, kind, ...sent }, wantsNew));
    const [row] = (answer ?? []) as SharedRecord[];
    if (row) this.#noteWritten(row, fp);
    // Somebody was quicker: the next pass takes theirs in first.
    else if (known) this.hasLeft = true;
    else this.#noteFound(id);
  }

  /** Writes what the share has never had, much of it at once. What the account refuses so is left to be tried alone. */
  async #writeNew(records: LocalRecords): Promise<void> {
    const batches: Pick<SharedRecord, 'share_id' | 'record_id' | 'kind' | 'data' | 'deleted_at'>[][] = [];
    let length = batchLength;
    for (const [id, { kind, data }] of records) {
      const isKnown = this.#pushed[id] || this.#onItsWay.has(id) || found.has(`${this.#id} ${id}`);
      if (isKnown || refused.has(data)) continue;
      const own = JSON.stringify(data).length;
      length += own;
      if (length > batchLength || batches.at(-1)?.length === batchLimit) {
        batches.push([]);
        length = own;
      }
      batches.at(-1)?.push({ share_id: this.#id, record_id: id, kind, data, deleted_at: null });
    }
    for (const batch of batches) {
      const answer = await this.#ask('POST', newRecords, batch, wantsNewRows).catch((error) => {
        if (!isRefusal(error)) throw error;
      });
      if (answer === undefined) continue;
      const rows = new Map(((answer ?? []) as SharedRecord[]).map((row) => [row.record_id, row]));
      for (const { record_id: id } of batch) {
        const [row, written] = [rows.get(id), records.get(id)];
        if (row && written) this.#noteWritten(row, fingerprintOf(written.data));
        else this.#noteFound(id);
      }
    }
  }

  #noteWritten(row: SharedRecord, fp: string): void {
    const { record_id: id } = row;
    const before = this.#base[id];
    this.#pushed[id] = { fp, rev: row.rev, seen: lastOfOthers(row) };
    this.#base[id] = row.data;
    const assignee = row.kind === 'task' && row.data.assignee;
    const was = before && 'assignee' in before ? before.assignee : null;
    if (assignee && !isCustomAssigneeRef(assignee) && assignee !== was) {
      void this.#engine.email({ kind: 'assigned', shareId: this.#id, recordId: id });
    }
  }

  /** Deletes what the plan does not share any more. */
  async #deleteOthers(records: LocalRecords): Promise<void> {
    await fewAtOnce(Object.entries(this.#pushed), async ([id, { waiting, ...known }]) => {
      const isMissed = waiting && !this.#inPlan(id) && !this.#isBuried(id);
      if (records.has(id) || known.fp === deletedMark || isMissed) return;
      if (this.#onItsWay.has(id)) {
        this.hasLeft = true;
        return;
      }
      const path = `${recordPath(this.#id, id)}&rev=eq.${known.rev}`;
      const answer = await this.#ask('PATCH', path, { deleted_at: new Date().toISOString() }, wantsRows);
      const [row] = (answer ?? []) as SharedRecord[];
      // What somebody has just written there is looked at first: the owner may want the thing back.
      if (row) this.#pushed[id] = { ...known, fp: deletedMark, rev: row.rev };
      else this.hasLeft = true;
    });
  }
}
