import { SupabaseError } from '#cloud/backend-error.ts';
import { effectivePermissions } from '#plan/sharing/rights.ts';
import type { Share, SharedRecord, ShareMember } from '#plan/sharing/share-state.ts';
import { stableHash } from '#plan/sharing/stable-hash.ts';

/** The fields that change when a task is marked done or moved to another column. */
const ticked = new Set(['status', 'doneAt', 'laneId']);

type Row = Record<string, unknown>;

const isOf = (member: ShareMember, userId: string, shareId: string) =>
  member.user_id === userId && member.share_id === shareId;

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
    const sees = (id: string) =>
      this.#shares.some((share) => share.id === id && share.owner_id === me) ||
      this.#members.some((member) => isOf(member, me, id) && member.status === 'active');
    if (table === 'shares') {
      const shares = this.#shares.filter((share) => fits(share) && sees(share.id));
      return copyOf(this.#answerShares(shares, method, body as Row));
    }
    if (table === 'share_members') {
      const members = this.#members.filter(fits);
      if (method === 'PATCH') for (const member of members) Object.assign(member, body);
      return copyOf(members);
    }
    if (table === 'rpc/respond_share') {
      // Whoever has left counts as invited again.
      const { sid, accept } = body as { sid: string; accept: boolean };
      const member = this.#members.find((each) => isOf(each, me, sid));
      if (member?.status === 'left') member.created_at = this.#time();
      if (member) member.status = accept ? 'active' : 'declined';
    }
    if (table !== 'shared_records') return [];
    if (method === 'POST') return copyOf([body].flat().flatMap((row) => this.#add(me, row as Row, prefer)));
    const rows = [...this.#records.values()].filter((row) => fits(row) && sees(row.share_id));
    if (method === 'PATCH') return copyOf(rows.map((row) => this.#write(me, row, body as Row)));
    rows.sort((one, other) => (one.updated_at < other.updated_at ? -1 : 1));
    return copyOf(rows);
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
    const bare = { data: {}, deleted_at: null, rev: 0, member_revs: {}, member_id: null };
    Object.assign(bare, { writes: [], owner_write: null });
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
    const member = this.#members.find((each) => isOf(each, me, old.share_id) && each.status === 'active');
    const needed = old.kind === 'task' && changed.every((field) => ticked.has(field)) ? 'complete' : 'edit';
    if (old.deleted_at && deletedAt && changed.length > 0) throw new SupabaseError('This was deleted.', 400);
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
      ...(isOwner &&
        changes.writes !== undefined &&
        changes.data !== undefined && { owner_write: (changes.writes as string[])[0] }),
      writes: [...((changes.writes as string[]) ?? []), ...(old.writes ?? [])].slice(0, 20),
    };
    this.#records.set(`${old.share_id} ${old.record_id}`, written as SharedRecord);
    return written as SharedRecord;
  }
}
