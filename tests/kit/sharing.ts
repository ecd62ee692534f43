import { onTestFinished, vi } from 'vitest';
import { setShareEngine } from '#cloud/sharing/current-share-engine.ts';
import { ShareEngine } from '#cloud/sharing/share-engine.ts';
import { forgetShares } from '#cloud/sharing/share-storage.ts';
import { showPlainToast } from '#foundation/ui/toasts.ts';
import type { Share, SharedRecord, ShareMember } from '#plan/sharing/share-state.ts';
import type { PlanStore } from '#store/plan-store.ts';

export const [me, ben] = ['u-me', 'u-ben'];

const madeAt = '2026-01-05T09:00:00.000Z';

/** A share that belongs to the person, unless `owner_id` says otherwise. */
export const makeShare = (id: string, objectId: string, fields: Partial<Share> = {}): Share => ({
  id,
  owner_id: me,
  owner_email: 'me@example.org',
  kind: 'board',
  board_kind: 'list',
  object_id: objectId,
  name: id,
  meta: {},
  notify_completed: false,
  created_at: madeAt,
  ...fields,
});

/** Somebody who has joined a share as a participant. */
export const makeMember = (
  shareId: string,
  email: string,
  fields: Partial<ShareMember> = {},
): ShareMember => ({
  id: `m-${email}`,
  share_id: shareId,
  user_id: null,
  email,
  role: 'participant',
  perms: {},
  status: 'active',
  emailed_at: null,
  created_at: madeAt,
  ...fields,
});

/** An open task of a share or, if there is a `body`, a note. */
export const makeRecord = (
  shareId: string,
  title: string,
  data: Partial<SharedRecord['data']> = {},
): SharedRecord => {
  const isNote = 'body' in data;
  const task = {
    status: 'open',
    scheduledFor: null,
    deadline: null,
    note: '',
    repeat: false,
    assignee: null,
  };
  return {
    share_id: shareId,
    record_id: `r-${title}`,
    kind: isNote ? 'note' : 'task',
    data: { title, laneId: null, order: 0, ...(!isNote && task), ...data },
    rev: 1,
    updated_at: madeAt,
    updated_by: ben,
    deleted_at: null,
  } as SharedRecord;
};

/**
 * Starts sharing for somebody who is signed in as "me@example.org", with an account that accepts every change. The
 * returned `rest` gets all requests to the account, and a test can make it fail.
 */
export async function startSharing(
  store: PlanStore,
  shares: Share[],
  members: ShareMember[] = [],
  records: SharedRecord[] = [],
) {
  const tables: Record<string, object[]> = { shares, share_members: members, shared_records: records };
  const rest = vi.fn(async (method: string, path: string, body: object = {}): Promise<unknown> => {
    const [name = '', query = ''] = path.split('?');
    const filters = [...new URLSearchParams(query)].filter(([, value]) => value.startsWith('eq.'));
    const isMeant = (row: object) =>
      filters.every(([column, value]) => value === `eq.${Reflect.get(row, column)}`);
    const rows = tables[name] ?? [];
    if (method === 'GET') return structuredClone(rows.filter(isMeant));
    if (name === 'rpc/respond_share') {
      const { sid, accept } = body as { sid: string; accept: boolean };
      const own = members.find((member) => member.share_id === sid && member.user_id === me);
      if (own) own.status = accept ? 'active' : 'declined';
      return null;
    }
    if (method === 'POST' && name === 'shared_records') {
      const row = { rev: 1, updated_at: madeAt, updated_by: me, deleted_at: null, ...body };
      rows.push(row);
      return [structuredClone(row)];
    }
    if (method === 'POST') {
      const isShare = name === 'shares';
      const row = isShare
        ? makeShare(`s-${rows.length}`, '')
        : makeMember('', `${rows.length}`, { status: 'invited' });
      rows.push(Object.assign(row, body));
      return [structuredClone(row)];
    }
    const found = rows.filter(isMeant);
    if (method === 'PATCH') {
      const next = (row: object) => ('rev' in row ? { ...body, rev: Number(row.rev) + 1 } : body);
      return structuredClone(found.map((row) => Object.assign(row, next(row))));
    }
    tables[name] = rows.filter((row) => !found.includes(row));
    return null;
  });
  const engine = new ShareEngine(store, {
    configured: true,
    storedUserId: me,
    storedEmail: 'me@example.org',
    // This way, the plan itself is not synced.
    status: { state: 'offline' },
    run: async () => {},
    accessToken: async () => undefined,
    rest,
  });
  engine.say = showPlainToast;
  onTestFinished(async () => {
    setShareEngine(undefined);
    // The last changes are stored one turn later.
    await new Promise((done) => setTimeout(done));
    forgetShares();
  });
  setShareEngine(engine);
  await engine.run();
  return { engine, rest };
}
