import { expect, test } from 'vitest';
import { Browser, openBrowsers, Tab } from '#kit/browsers.ts';
import { makeList } from '#kit/plans.ts';
import { SimulatedTime } from '#kit/simulated-time.ts';
import { makeStore } from '#kit/stores.ts';
import { ShareEngine } from './share-engine.ts';
import type { ShareAccount } from './shares-on-device.ts';

const at = '2026-03-04T10:00:00Z';
const trip = { id: 's', owner_id: 'ben', kind: 'board', board_kind: 'list', object_id: '', created_at: at };
const ann = { id: 'm', share_id: 's', user_id: 'ann', email: 'ann@example.com', role: 'viewer', perms: {} };

const time = new SimulatedTime(1, Date.parse(at));
openBrowsers(time);

/** Opens a page for Ann. Her account answers with `tables`, and keeps what it is sent in `sent`. */
async function openPage(tables: Record<string, object[]>, store = makeStore()) {
  const sent: unknown[] = [];
  const account: ShareAccount = {
    configured: true,
    storedUserId: 'ann',
    storedEmail: 'ann@example.com',
    status: { state: 'synced' },
    run: async () => {},
    accessToken: async () => undefined,
    rest: async (method, path, body) => {
      if (method !== 'GET') sent.push(body);
      return structuredClone(tables[path.split('?')[0] ?? ''] ?? []);
    },
  };
  const tab = new Tab(new Browser());
  const engine = await tab.run(() => ShareEngine.open(store, account));
  tab.run(() => engine.start());
  await time.sleep(5_000);
  return { tab, engine, store, sent };
}

test('an open page shows within seconds what its person was invited to, and what of that was renamed or written', () =>
  time.run(async () => {
    const tables: Record<string, object[]> = {};
    const { tab, engine } = await openPage(tables);
    const share = { ...trip, name: 'Trip', rev: 1 };
    tables['rpc/my_invitations'] = [{ share, member: { ...ann, status: 'invited' } }];
    await time.sleep(15_000);
    expect(tab.run(() => engine.pending())).toMatchObject([{ name: 'Trip' }]);

    Object.assign(tables, {
      'rpc/my_invitations': [],
      shares: [share],
      share_members: [{ ...ann, status: 'active' }],
    });
    await tab.run(() => engine.run());
    tables.shares = [{ ...share, name: 'Journey', rev: 2 }];
    await time.sleep(15_000);
    expect(tab.run(() => engine.incoming())).toMatchObject([{ name: 'Journey' }]);

    const data = { title: 'Tent', status: 'open' };
    const record = { share_id: 's', record_id: 't', kind: 'task', data, rev: 1, deleted_at: null };
    tables.shared_records = [{ ...record, updated_at: at, updated_by: 'ben' }];
    await time.sleep(5_000);
    expect(tab.run(() => engine.recordsOf('s'))).toMatchObject([{ data }]);
  }));

test('a task that the owner adds right before closing the page reaches the others at once', () =>
  time.run(async () => {
    const store = makeStore({ lists: [makeList('Inbox', { isInbox: true }), makeList('Trip')] });
    const shares = [{ ...trip, owner_id: 'ann', object_id: 'l-trip', name: 'Trip', rev: 1 }];
    const { tab, sent } = await openPage({ shares }, store);
    tab.run(() => store.addTask('Milk', { listId: 'l-trip' }));
    expect(JSON.stringify(sent)).not.toContain('Milk');
    tab.close();
    await time.sleep(0);
    expect(JSON.stringify(sent)).toContain('Milk');
  }));
