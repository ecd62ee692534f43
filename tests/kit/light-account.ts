import { SupabaseError } from '#cloud/backend-error.ts';
import { effectivePermissions } from '#plan/sharing/rights.ts';
import type { Share, SharedRecord, ShareMember } from '#plan/sharing/share-state.ts';
import { stableHash } from '#plan/sharing/stable-hash.ts';

/** The fields that change when a task is marked done or moved to another column. */
const ticked = new Set(['status', 'doneAt', 'laneId']);

type Row = Record<string, unknown>;

const copyOf = <Value>(value: Value): Value => JSON.parse(JSON.stringify(value));

/**
 * The part of the backend that shares and the owner's plan need, in memory. It answers at once, so that thousands of
 * lives can be tried. Records are stamped as by the schema of the backend.
 */
export class LightAccount {
  /** The owner's plan as text, with its revision. */
  plan = { rev: 1, text: '' };
  readonly #shares: Share[];
  readonly #members: ShareMember[];
  readonly #records = new Map<string, SharedRecord>();
  readonly #now: () => number;
  #last = 0;

  constructor(shares: Share[], members: ShareMember[], now: () => number) {
    this.#shares = shares;
    this.#members = members;
    this.#now = now;
  }

  #time(): string {
    this.#last = Math.max(this.#last + 1, Math.ceil(this.#now()));
    return new Date(this.#last).toISOString();
  }

  /** Answers a request of a person as the HTTP interface of the backend does. */
  answer(me: string, method: string, path: string, body?: unknown, prefer = ''): unknown {
    const [table, query = ''] = path.split('?');
    const wanted = new URLSearchParams(query);
    const fits = (row: object) =>
      [...wanted].every(([field, test]) => {
        const value = String((row as Row)[field]);
        if (test.startsWith('eq.')) return value === test.slice(3);
        return !test.startsWith('gt.') || value > test.slice(3);
      });
    if (table === 'shares') return copyOf(this.#answerShares(this.#shares.filter(fits), method, body as Row));
    if (table === 'share_members') return copyOf(this.#members.filter(fits));
    if (table !== 'shared_records') return [];
    if (method === 'POST') return copyOf([body].flat().flatMap((row) => this.#add(me, row as Row, prefer)));
    const rows = [...this.#records.values()].filter(fits);
    if (method === 'PATCH') return copyOf(rows.map((row) => this.#write(me, row, body as Row)));
    return copyOf(rows.sort((one, other) => (one.updated_at < other.updated_at ? -1 : 1)));
  }

  #answerShares(shares: Share[], method: string, changes: Row): Share[] {
    if (method === 'PATCH')
      for (const share of shares) Object.assign(share, copyOf(changes), { rev: (share.rev ?? 1) + 1 });
    return shares;
  }

  #add(me: string, row: Row, prefer: string): SharedRecord[] {
    const key = `${row.share_id} ${row.record_id}`;
    const known = this.#records.get(key);
    if (known && prefer.includes('ignore-duplicates')) return [];
    if (known && prefer.includes('merge-duplicates')) return [this.#write(me, known, row)];
    if (known) throw new SupabaseError('This is there already.', 409);
    const bare = { data: {}, deleted_at: null, rev: 0, member_revs: {}, member_id: null, writes: [] };
    return [this.#write(me, { ...bare, ...row, data: {} } as unknown as SharedRecord, row)];
  }

  #write(me: string, old: SharedRecord, changes: Row): SharedRecord {
    const share = this.#shares.find(({ id }) => id === old.share_id);
    const isOwner = share?.owner_id === me;
    const [was, now] = [old.data, changes.data ?? old.data] as unknown as [Row, Row];
    const deletedAt = changes.deleted_at === undefined ? old.deleted_at : changes.deleted_at && this.#time();
    const whole = { ...was, deleted_at: old.deleted_at };
    const next: Row = { ...now, deleted_at: deletedAt };
    const changed = Object.keys({ ...whole, ...next }).filter(
      (field) => stableHash((whole as Row)[field] ?? null) !== stableHash(next[field] ?? null),
    );
    if (!isOwner && changed.length === 0) return old;
    const member = this.#members.find(({ user_id, share_id }) => user_id === me && share_id === old.share_id);
    const needed = old.kind === 'task' && changed.every((field) => ticked.has(field)) ? 'complete' : 'edit';
    if (!isOwner && old.rev > 0 && !(member && effectivePermissions(member)[needed]))
      throw new SupabaseError('You may not do this here.', 403);
    const rev = old.rev + 1;
    const revs = Object.entries(old.member_revs ?? {}).filter(([field]) => !changed.includes(field));
    const written: unknown = {
      ...old,
      data: copyOf(now),
      deleted_at: deletedAt,
      rev,
      updated_at: this.#time(),
      updated_by: me,
      member_revs: {
        ...Object.fromEntries(revs),
        ...(!isOwner && Object.fromEntries(changed.map((field) => [field, rev]))),
      },
      ...(!isOwner && { member_id: me }),
      writes: [...((changes.writes as string[]) ?? []), ...(old.writes ?? [])].slice(0, 20),
    };
    this.#records.set(`${old.share_id} ${old.record_id}`, written as SharedRecord);
    return written as SharedRecord;
  }
}
