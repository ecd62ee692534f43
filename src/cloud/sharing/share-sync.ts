import { SupabaseError } from '#cloud/backend-error.ts';
import type { BoardKind } from '#foundation/basic-types.ts';
import { dateKeyOf } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import { isCustomAssigneeRef } from '#plan/document/assignees.ts';
import type { SharedText } from '#plan/document/history-types.ts';
import { randomId } from '#plan/document/ids.ts';
import type { Note } from '#plan/document/note-types.ts';
import { untimedTaskFields } from '#plan/document/stamped-collections.ts';
import type { Task } from '#plan/document/task-types.ts';
import { soundRecords } from '#plan/intake/share-fields.ts';
import { mergeSharedLanes } from '#plan/sharing/merge-lanes.ts';
import type { IsNews } from '#plan/sharing/merge-shared-fields.ts';
import {
  type PushedRecord,
  type Share,
  type SharedRecord,
  shareLookPart,
} from '#plan/sharing/share-state.ts';
import { stableHash } from '#plan/sharing/stable-hash.ts';
import { textFields } from '#plan/sync/merge-texts.ts';
import { alike } from '#plan/sync/merge-values.ts';
import { fieldsOf, textBelow, textsOn } from '#plan/sync/shared-texts.ts';
import type { LocalRecord, LocalRecords } from './plan-records.ts';
import { recordPath } from './record-operations.ts';
import { movedAway, unreadDeletion, unsharedText } from './refusal-words.ts';
import { type ShareOperations, sharePathSince } from './share-operations.ts';
import { applyToPlan, hasOwnerWritten, noteToPlan, sharedText, writtenAt } from './shared-to-plan.ts';
import { unassignOffList } from './unassign.ts';

const overlapMs = 10_000;
const wantsRows = 'return=representation';
const deletedMark = 'gone';
const newRecords = 'shared_records?on_conflict=share_id,record_id';
const wantsNewRows = `resolution=ignore-duplicates,${wantsRows}`;
const wantsOverwrittenRows = `resolution=merge-duplicates,${wantsRows}`;

/** The limits of a single request, in records and in characters. */
const batchLimit = 200;
const batchLength = 500_000;
/** How many requests are sent at the same time. */
const requestsAtOnce = 6;
/** How many texts are remembered that were sent for the same revision, and of which one may have arrived. */
const mostSent = 4;
/** The maximum number of rows in an answer. */
const answerLimit = 1000;

/** Sends a request to the account. Fails if the person has signed out since. */
export type Ask = (method: string, path: string, body?: unknown, prefer?: string) => Promise<unknown>;

/** Data that the account has refused. It isn't sent again until it changes. */
const refused = new WeakSet<object>();

/** Records that the account refuses, as the owner was told. While they go on writing, they aren't told again. */
const told = new Set<string>();

/**
 * Records that were to be added to a share but already existed there. The next sync reads them first. If one can't be
 * read, it is overwritten.
 */
const found = new Set<string>();

/** Whether an error means that the account refuses this particular data, and not all requests. */
const isRefusal = (error: unknown): boolean =>
  error instanceof SupabaseError && [400, 413, 422].includes(error.status);

/** The last revision in which others have changed a field of a record that still has their value. */
const lastOfOthers = ({ member_revs: revs }: SharedRecord): number =>
  Math.max(0, ...Object.values(revs ?? {}));

const stateOf = ({ rev, owner_write: write }: SharedRecord, fp: string): PushedRecord => ({
  ...{ fp, rev },
  ...(write !== undefined && { write }),
});

const fingerprints = new WeakMap<object, string>();

/**
 * The fingerprint of the shared data of a record. The data is the same object as long as nothing changes, so
 * fingerprints are cached.
 */
function fingerprintOf(data: object): string {
  const fingerprint = fingerprints.get(data) ?? stableHash(data);
  fingerprints.set(data, fingerprint);
  return fingerprint;
}

/**
 * Runs `work` for several items, a few at a time. If one fails, the error is thrown after all started ones have ended.
 */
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

/** Reads the records of a share that have changed since the last time. Some older ones can be included again. */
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

/** Remembers up to which time the records of a share are known. */
export function moveCursor({ st }: ShareOperations, shareId: string, rows: readonly SharedRecord[]): void {
  for (const { updated_at: at } of rows) {
    if (at > (st.cursor[shareId] ?? '')) st.cursor[shareId] = at;
  }
}

/**
 * Syncs a share with the owner's plan: takes in the changes of others, then writes the changes of the plan.
 *
 * All devices of the owner do this. Changes that another of these devices has written to the share don't have to be
 * taken in from there. That device had synced its plan with the account before, so they arrive with the plan.
 */
export class ShareSync {
  readonly #engine: ShareOperations;
  readonly #ask: Ask;
  readonly #id: string;
  readonly #pushed: Record<string, PushedRecord>;
  readonly #base: Record<string, SharedRecord['data']>;
  /** Records that another device of the owner has changed, and whose change hasn't arrived with the plan yet. */
  readonly #onItsWay = new Set<string>();
  /** Records that others have changed when the owner had already deleted them. */
  readonly #unread = new Set<string>();
  /** The tasks that others have deleted, by the name of who did it. The owner is still to be told. */
  readonly #deleted = new Map<string, Set<string>>();
  /** What the texts that are being written are called. */
  readonly #names = new Map<string, string>();
  /** Whether something is left for the next sync. */
  hasLeft = false;
  /** Whether things that others have added are taken in, too. */
  takesNew = true;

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
    const hasTaken = await this.takeRecords(share);
    if (this.hasLeft) return;
    const written = this.#engine.localRecords(share);
    // The plan is synced with the account first, so that the owner's other devices have the changes before they read
    // what is written to the share next.
    if ((this.#noteTexts(written) || hasTaken) && !(await this.#syncPlan())) return;
    // It was deleted meanwhile, or has become something else. Otherwise, all its tasks would now be deleted here.
    if (!this.#engine.infoFor(kind, share.object_id)) {
      this.hasLeft = true;
      return;
    }
    const records = this.#engine.localRecords(share);
    for (const id of written.keys()) if (!records.has(id)) written.delete(id);
    await this.#writeNew(written);
    await fewAtOnce(written, async ([id, record]) => {
      if (refused.has(record.data)) return;
      const isDone = await this.#unlessRefused(async () => {
        await this.#write(id, record);
        return true;
      });
      if (isDone) return;
      refused.add(record.data);
      const name = `${this.#id} ${id}`;
      if (!told.has(name)) this.#engine.say?.(unsharedText(record.data));
      told.add(name);
    });
    await this.#deleteOthers(records);
  }

  /** Syncs the plan with the account. If that isn't possible, the rest is left for the next sync. */
  async #syncPlan(): Promise<boolean> {
    const { sync } = this.#engine;
    await sync.run();
    if (sync.status.state !== 'synced') this.hasLeft = true;
    return sync.status.state === 'synced';
  }

  /**
   * Notes in the plan which texts are going to be written, and returns whether there are any. If an answer is lost, the
   * owner's other devices find out from it what has arrived.
   */
  #noteTexts(records: LocalRecords): boolean {
    const { store } = this.#engine;
    const changed = [...records].flatMap(([id, { data }]) => {
      const texts = this.#textsWith(id, data);
      return texts ? [{ id, texts }] : [];
    });
    if (changed.length === 0) return false;
    const note = () => {
      for (const { id, texts } of changed) {
        const item = store.edit(this.#inPlan(id));
        if (item) item.sharedTexts = { ...item.sharedTexts, [this.#id]: texts };
      }
    };
    // Reported like every edit, because the plan is only sent to the account if it counts as changed.
    store.applying(note);
    return true;
  }

  /** The texts from which a record has gone on, with the one that is to be written. Undefined if the text stays. */
  #textsWith(id: string, data: LocalRecord['data']): SharedText[] | undefined {
    const [known, base] = [this.#pushed[id], this.#base[id]];
    if (known?.fp === fingerprintOf(data) || refused.has(data) || this.#hasToWait(id)) return undefined;
    const text = sharedText(data, (known?.rev ?? 0) + 1, known && randomId('w'));
    const there = base && known && sharedText(base, known.rev, known.write);
    if (there ? alike(fieldsOf(there), fieldsOf(text)) : !(text.note || text.body || text.html)) {
      return undefined;
    }
    const [latest, ...others] = this.#inPlan(id)?.sharedTexts?.[this.#id] ?? [];
    // Another device has since taken in a later revision, so this write is going to fail.
    if (latest && latest.rev >= text.rev) return undefined;
    const sent = others.filter(({ rev }) => rev >= text.rev).slice(-mostSent);
    // Several devices may be sending the same text.
    const same = sent.find((each) => alike(fieldsOf(each), fieldsOf(text)));
    const { write } = same ?? text;
    if (write) this.#names.set(id, write);
    if (same) return undefined;
    return there ? [there, ...sent, text] : [text];
  }

  /** Runs a request and ignores a refusal, so that everything else continues. */
  async #unlessRefused<Result>(work: () => Promise<Result>): Promise<Result | undefined> {
    return work().catch((error) => {
      if (!isRefusal(error)) throw error;
      this.#engine.noteFailure(error);
      return undefined;
    });
  }

  /** Takes over the columns and the look if a co-owner has changed them. */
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
      // A co-owner has changed the arrangement first. The next sync takes it over before writing.
      if (answer?.length === 0) this.hasLeft = true;
      if (!answer?.[0]) return;
      engine.changeShare(this.#id, { name, meta, rev: answer[0].rev });
    }
    const look = shareLookPart(meta);
    engine.st.metaBase = { ...engine.st.metaBase, [this.#id]: stableHash(look) };
    engine.st.lanesBase = { ...engine.st.lanesBase, [this.#id]: look.lanes };
  }

  /** Takes in changed records, and returns whether the plan has changed. */
  async takeRecords(share: Share): Promise<boolean> {
    try {
      return await this.#takeRecords(share);
    } finally {
      for (const [who, ids] of this.#deleted) this.#engine.tellDeleted?.(who, [...ids]);
      this.#deleted.clear();
    }
  }

  async #takeRecords(share: Share): Promise<boolean> {
    const engine = this.#engine;
    const rows = await readChanged(engine, this.#ask, this.#id);
    // What the owner's other devices have written there was in their plan first. So it is in this one before others who
    // have gone on from it are taken in.
    const hasNews = rows.some(({ record_id: id, rev }) => this.#pushed[id]?.rev !== rev);
    if (hasNews && !(await this.#syncPlan())) return false;
    let hasTaken = await this.#takeMissed(share);
    const local = engine.localRecords(share);
    for (const row of rows) {
      const { record_id: id, rev, data, deleted_at, updated_by: by } = row;
      const known = this.#pushed[id];
      if (known?.rev === rev) continue;
      const fp = deleted_at ? deletedMark : stableHash(data);
      const next: PushedRecord = { ...known, ...stateOf(row, fp) };
      // The other device has told them of the choice that was overruled.
      if (hasOwnerWritten(engine, row, this.#base[id])) engine.overruled.delete(`${this.#id} ${id}`);
      if (by === engine.me) {
        const mine = local.get(id);
        if ((mine ? fingerprintOf(mine.data) : deletedMark) !== fp) this.#onItsWay.add(id);
        if (!deleted_at && !this.#base[id] && !this.#inPlan(id)) next.waiting = true;
        // A member may have changed it just before another device of the owner deleted it.
        if (deleted_at) next.missed ??= '';
      } else if (by) {
        const shared = local.has(id) ? row : this.#justMoved(row);
        if (this.#takeRecord(share, shared ?? row, shared !== undefined)) {
          hasTaken = true;
          delete next.missed;
        } else if (!shared && !deleted_at) {
          next.missed = by;
          if (row.writes) this.#unread.add(id);
        }
        // Another device may have set it aside first, but perhaps nobody was looking at that one.
        if (deleted_at && known && known.fp !== deletedMark) this.#noteDeleted(share, row);
      }
      this.#pushed[id] = next;
      if (next.missed !== undefined) continue;
      this.#base[id] = data;
      next.seen = lastOfOthers(row);
    }
    moveCursor(engine, this.#id, rows);
    return hasTaken;
  }

  /**
   * A record that the owner has put elsewhere without the share knowing it yet; undefined for others. What members have
   * written in it until then belongs to it, but not the column that they chose.
   */
  #justMoved(row: SharedRecord): SharedRecord | undefined {
    const { record_id: id, deleted_at: deletedAt } = row;
    const { tasks, notes } = this.#engine.store.data;
    const { fp = deletedMark } = this.#pushed[id] ?? {};
    if (deletedAt || fp === deletedMark) return undefined;
    if (row.kind === 'note') return recordById(notes, id) && row;
    const task = recordById(tasks, id);
    if (!task || task.status === 'released') return undefined;
    return { ...row, data: { ...row.data, laneId: task.laneId ?? null } };
  }

  /** The last revision of a record whose changes by others are in the plan. */
  #seenOf(id: string): number {
    return this.#inPlan(id)?.sharedSeen?.[this.#id] ?? 0;
  }

  /**
   * Whether the plan has an older version of a record than this device has last seen. This happens if the owner deleted
   * it on one device and restored or changed it on another that was behind.
   */
  #hasOlder(id: string): boolean {
    const { seen = 0, write, rev = 0 } = this.#pushed[id] ?? {};
    const lacksText = write && !textBelow(textsOn(this.#id, this.#inPlan(id)), write);
    return this.#seenOf(id) < (lacksText ? rev : seen);
  }

  /** Whether the plan lacks changes by others, because they were made while the record wasn't there, or is older. */
  #isBehind(id: string): boolean {
    return this.#pushed[id]?.missed !== undefined || this.#hasOlder(id);
  }

  /** Takes in the missing changes of others for records that have come back into the plan. */
  async #takeMissed(share: Share): Promise<boolean> {
    const missing = [...this.#engine.localRecords(share).keys()].filter((id) => this.#isBehind(id));
    const rows: SharedRecord[] = [];
    for (const id of missing) {
      rows.push(...(((await this.#ask('GET', recordPath(this.#id, id))) ?? []) as SharedRecord[]));
    }
    if (rows.length === 0 || !(await this.#syncPlan())) return false;
    let hasTaken = false;
    for (const row of rows) {
      const { record_id: id } = row;
      const { missed = '', seen, ...known } = this.#pushed[id] ?? { fp: '', rev: 0 };
      if (!this.#isBehind(id)) continue;
      // The plan isn't based on the version that this device remembers.
      if (this.#hasOlder(id)) delete this.#base[id];
      // Treated as not deleted, because it was the owner who deleted it and has restored it.
      const asLeft = { ...row, updated_by: missed || (row.member_id ?? ''), deleted_at: null };
      if (this.#takeRecord(share, asLeft, true)) hasTaken = true;
      this.#pushed[id] = known;
      this.#base[id] = row.data;
    }
    return hasTaken;
  }

  /** Leaves a record for the next sync, because another person or device has just added or changed it. */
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
   * Takes in a change by somebody else. Returns false if another device has already done so, or if the owner no longer
   * shares the record.
   */
  #takeRecord(share: Share, row: SharedRecord, isShared: boolean): boolean {
    const engine = this.#engine;
    const { store } = engine;
    const { record_id: id, rev, deleted_at: deletedAt, member_revs: revs } = row;
    const known = this.#inPlan(id);
    const base = this.#base[id];
    // The plan knows better from where its text has gone on, because another device may have taken in or written more.
    const written = textsOn(this.#id, known);
    const last = textBelow(written, row.owner_write);
    // In an older version, the last write is missing, and with it what others had written in the text before.
    const lacksText = Boolean(row.owner_write) && !last;
    // What was sent after the first one may not have arrived.
    const arrived = written.findLast(({ write }) => write && row.writes?.includes(write));
    const below = last ?? arrived ?? written[0];
    const texts = below || lacksText ? { ...(below && fieldsOf(below)), isOlder: !last } : undefined;
    const seen = this.#seenOf(id);
    const isNews = revs
      ? (field: string) => (revs[field] ?? 0) > seen || (lacksText && field in textFields)
      : undefined;
    const isNew = this.takesNew && !base && !known && !this.#isBuried(id) && !deletedAt;
    const isPage = share.board_kind === 'notebook';
    if (seen >= rev || (row.kind === 'note') !== isPage || !(isShared || isNew)) return false;
    if (row.kind === 'note') {
      if (deletedAt) return false;
      noteToPlan(engine, share, row, base, isNews, texts);
    } else {
      // Changes are applied even to a deleted record, so that they are there if it is restored.
      if (!deletedAt || isNews) applyToPlan(engine, share, row, base, isNews, texts);
      if (deletedAt) this.#setAside(share, row);
    }
    const sharedSeen = { ...this.#inPlan(id)?.sharedSeen, [this.#id]: rev };
    const { sharedTexts = {} } = this.#inPlan(id) ?? {};
    const sent = sharedTexts[this.#id]?.filter((text) => text.rev > rev) ?? [];
    const text = sharedText(row.data, rev, row.owner_write);
    const heard = { sharedSeen, sharedTexts: { ...sharedTexts, [this.#id]: [text, ...sent] } };
    if (isPage) store.updateNote(id, heard);
    else store.updateTask(id, heard);
    if (known && isNews && !isPage) this.#noteTimes(row, isNews);
    return true;
  }

  /**
   * Notes when others have chosen something for a task, even if the plan had the same: another device of the owner may
   * have taken in what was there in between.
   */
  #noteTimes(row: SharedRecord, isNews: IsNews): void {
    const { record_id: id, data } = row;
    const { fieldAt = {} } = recordById(this.#engine.store.data.tasks, id) ?? {};
    const at = writtenAt(row);
    const isLate = (field: string) =>
      isNews(field) && !untimedTaskFields.has(field) && at > (fieldAt[field] ?? '');
    const late = Object.keys(data).filter(isLate);
    if (late.length === 0) return;
    const times = Object.fromEntries(late.map((field) => [field, at]));
    this.#engine.store.updateTask(id, { fieldAt: { ...fieldAt, ...times } });
  }

  /** Sets aside a task that somebody else has deleted. */
  #setAside(share: Share, row: SharedRecord): void {
    const { store } = this.#engine;
    const at = writtenAt(row);
    const author = this.#engine.authorOf(share, row.updated_by);
    const release = () => store.releaseSharedTask(row.record_id, dateKeyOf(at));
    if (store.asActor(author, release, at)) this.#noteDeleted(share, row);
  }

  #noteDeleted(share: Share, { record_id: id, updated_by: by }: SharedRecord): void {
    const { store } = this.#engine;
    if (!store.isDeletedOnShare(id)) return;
    const { name } = this.#engine.authorOf(share, by);
    this.#deleted.set(name, new Set(this.#deleted.get(name)).add(id));
  }

  /**
   * Whether changes by others have to be taken in before a record is written. Some may be missing if it came back into
   * the plan during this sync.
   */
  #hasToWait(id: string): boolean {
    return this.#onItsWay.has(id) || this.#isBehind(id);
  }

  async #write(id: string, { kind, data }: LocalRecord): Promise<void> {
    const known = this.#pushed[id];
    const fp = fingerprintOf(data);
    // The device that writes next tells the owner of an overruled choice, even if there is nothing else to write.
    if (known?.fp === fp && !this.#engine.overruled.has(`${this.#id} ${id}`)) return;
    if (this.#hasToWait(id)) {
      this.hasLeft = true;
      return;
    }
    const sent = { data, deleted_at: null };
    const name = this.#names.get(id);
    const writes = name && known?.write !== undefined && { writes: [name] };
    const wantsNew = found.has(`${this.#id} ${id}`) ? wantsOverwrittenRows : wantsNewRows;
    const path = known && `${recordPath(this.#id, id)}&rev=eq.${known.rev}`;
    const answer = await (path
      ? this.#ask('PATCH', path, { ...sent, ...writes }, wantsRows)
      : this.#ask('POST', newRecords, { share_id: this.#id, record_id: id, kind, ...sent }, wantsNew));
    const [row] = (answer ?? []) as SharedRecord[];
    if (row) this.#noteWritten(row, fp);
    // Somebody else has changed it first. The next sync takes that in.
    else if (known) this.hasLeft = true;
    else this.#noteFound(id);
  }

  /**
   * Writes records that are new on the share, many per request. If the account refuses a batch, its records are later
   * tried one by one.
   */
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

  #tellOverruled(id: string): void {
    const { overruled, say } = this.#engine;
    const name = `${this.#id} ${id}`;
    const text = overruled.get(name);
    if (text) say?.(text);
    overruled.delete(name);
  }

  #noteWritten(row: SharedRecord, fp: string): void {
    const { record_id: id } = row;
    this.#tellOverruled(id);
    const before = this.#base[id];
    this.#pushed[id] = { ...stateOf(row, fp), seen: lastOfOthers(row) };
    this.#base[id] = row.data;
    const assignee = row.kind === 'task' && row.data.assignee;
    const was = before && 'assignee' in before ? before.assignee : null;
    if (assignee && !isCustomAssigneeRef(assignee) && assignee !== was) {
      void this.#engine.email({ kind: 'assigned', shareId: this.#id, recordId: id });
    }
  }

  /** Deletes records from the share that the plan no longer shares. */
  async #deleteOthers(records: LocalRecords): Promise<void> {
    await fewAtOnce(Object.entries(this.#pushed), async ([id, { waiting, ...known }]) => {
      const isMissed = waiting && !this.#inPlan(id) && !this.#isBuried(id);
      if (records.has(id) || known.fp === deletedMark || isMissed) return;
      if (this.#onItsWay.has(id)) {
        this.hasLeft = true;
        return;
      }
      const path = `${recordPath(this.#id, id)}&rev=eq.${known.rev}`;
      const item = this.#inPlan(id);
      const isMoved = item && !('releasedAt' in item && item.releasedAt);
      // Older backends have no names for what is written.
      const how = this.#unread.has(id) ? unreadDeletion : isMoved && known.write !== undefined && movedAway;
      const deletion = { deleted_at: new Date().toISOString(), ...(how && { writes: [how] }) };
      const answer = await this.#ask('PATCH', path, deletion, wantsRows);
      const [row] = (answer ?? []) as SharedRecord[];
      // If somebody has just changed it, the next sync takes that in first, because the owner may want to keep it.
      if (row) this.#pushed[id] = { ...known, fp: deletedMark, rev: row.rev };
      else this.hasLeft = true;
    });
  }
}
