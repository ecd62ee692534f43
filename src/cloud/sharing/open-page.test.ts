/*
 * Runs a share engine in a simulated tab on simulated time and counts how often it syncs. The
 * account is a small fake that notes each request in `asked`, and one claim of shares counts as
 * one sync. The steps build on each other, as the same engine and clock go on through the whole
 * test.
 */
import { expect, test } from 'vitest';
import { Browser, openBrowsers, Tab } from '#kit/browsers.ts';
import { makeList } from '#kit/plans.ts';
import { SimulatedTime } from '#kit/simulated-time.ts';
import { makeStore } from '#kit/stores.ts';
import { ShareEngine } from './share-engine.ts';

const at = '2026-03-04T10:00:00Z';
const time = new SimulatedTime(1, Date.parse(at));
openBrowsers(time);

test('an open page asks for shares once a minute, and otherwise only if there is a reason', () =>
  time.run(async () => {
    const store = makeStore({ lists: [makeList('Inbox', { isInbox: true }), makeList('Trip')] });
    const trip = { id: 's', owner_id: 'ann', board_kind: 'list', object_id: 'l-trip', created_at: at };
    const asked: string[] = [];
    const tab = new Tab(new Browser());
    const engine = await tab.run(() =>
      ShareEngine.open(store, {
        configured: true,
        storedUserId: 'ann',
        storedEmail: 'ann@example.com',
        status: { state: 'synced' },
        run: async () => {},
        accessToken: async () => undefined,
        async rest(method, path) {
          asked.push(`${method} ${path.split('?')[0]}`);
          return path.startsWith('shares?') ? [trip] : [];
        },
      }),
    );
    /** How often shares were synced in some seconds. */
    const syncsIn = async (seconds: number) => {
      // Emptied first, so that a count, and the later look at `asked.length`, covers only the
      // latest stretch of time.
      asked.length = 0;
      await time.sleep(seconds * 1_000);
      return asked.filter((request) => request === 'POST rpc/claim_shares').length;
    };
    tab.run(() => engine.start());
    expect(await syncsIn(10)).toBe(1);
    expect(await syncsIn(120)).toBe(2);
    expect(asked.length).toBeLessThan(20);
    for (const reason of ['focus', 'online']) {
      tab.run(() => tab.dispatchEvent(new Event(reason)));
      // The reason is compared along with the count so that a failure shows which event it was.
      expect([reason, await syncsIn(2)]).toEqual([reason, 1]);
    }
    tab.run(() => store.addTask('Tent'));
    // A change in the plan is not synced at once, but between two and four seconds later.
    expect([await syncsIn(2), await syncsIn(2)]).toEqual([0, 1]);
    tab.setHidden(true);
    expect(await syncsIn(120)).toBe(0);
  }));
