import { beforeEach, expect, test, vi } from 'vitest';
import { UsageEventQueue, type UsageQueueOptions, usageEventsMax } from './usage-events.ts';

beforeEach(() => localStorage.clear());

function makeQueue(options: Partial<UsageQueueOptions> = {}): UsageEventQueue {
  return new UsageEventQueue({
    send: async () => {},
    user: () => 'ann',
    device: () => undefined,
    platform: 'web',
    storage: localStorage,
    ...options,
  });
}

/** A backend that records the names of the events that it receives. */
function makeLog(): { batches: string[][]; send: UsageQueueOptions['send'] } {
  const batches: string[][] = [];
  return { batches, send: async (rows) => void batches.push(rows.map((row) => row.name)) };
}

test('an event is sent in the format of the log, without fields that only the device needs', async () => {
  const send = vi.fn(async () => {});
  const queue = makeQueue({ send, device: () => 'dev-1' });
  queue.add('task_moved', { via: 'drag', to: 'x'.repeat(100), count: 2 }, { type: 'task', id: 't-1' });
  queue.add('app_opened');
  await queue.flush();
  const at = expect.any(String);
  expect(send.mock.calls).toEqual([
    [
      [
        {
          at,
          name: 'task_moved',
          source: 'drag',
          device: 'dev-1',
          object_type: 'task',
          object_id: 't-1',
          props: { to: 'x'.repeat(80), count: 2 },
        },
        { at, name: 'app_opened', source: 'web', device: 'dev-1' },
      ],
    ],
  ]);
});

test('events are sent in batches, and failed ones wait, even through a reload', async () => {
  const { batches, send } = makeLog();
  let isOnline = true;
  const queue = makeQueue({
    send: async (rows) => {
      if (!isOnline) throw new Error('Failed to fetch');
      await send(rows);
      isOnline = batches.length !== 2;
    },
  });
  for (let i = 0; i < 1200; i++) queue.add(`event ${i}`);
  await queue.flush();
  expect([batches.map((batch) => batch.length), queue.pending]).toEqual([[500, 500], 200]);
  const later = makeQueue({ send });
  await later.flush();
  expect(batches[2]?.[0]).toBe('event 1000');
  expect(later.pending).toBe(0);
});

test('if there are too many events during a send, the oldest are dropped, and none is lost or sent twice otherwise', async () => {
  const { batches, send } = makeLog();
  const queue = makeQueue({
    send: async (rows) => {
      if (batches.length === 0) for (let i = 0; i < 600; i++) queue.add(`late ${i}`);
      await send(rows);
    },
  });
  for (let i = 0; i < usageEventsMax; i++) queue.add(`event ${i}`);
  await queue.flush();
  const sent = batches.flat();
  expect(new Set(sent).size).toBe(sent.length);
  expect(sent.filter((name) => name.startsWith('late'))).toHaveLength(600);
  expect(sent).toContain('event 600');
});

test('two tabs share their waiting events, and each event is sent once', async () => {
  const { batches, send } = makeLog();
  const one = makeQueue({ send });
  const two = makeQueue({ send });
  one.add('from one');
  await Promise.resolve();
  two.add('from two');
  await Promise.all([one.flush(), two.flush()]);
  await one.flush();
  expect(batches.flat().sort()).toEqual(['from one', 'from two']);
});

test('events are never sent from another account', async () => {
  const { batches, send } = makeLog();
  let user: string | undefined;
  const queue = makeQueue({ send, user: () => user });
  queue.add('before anybody came');
  user = 'ann';
  queue.add('of ann');
  user = 'ben';
  queue.add('of ben');
  await queue.flush();
  expect(batches).toEqual([['of ben']]);
});

test("a backend without an event log isn't asked again, and events still wait, with or without storage", async () => {
  const send = vi.fn(async () => {
    throw new Error('Could not find the function public.log_events');
  });
  for (const storage of [localStorage, undefined]) {
    send.mockClear();
    const queue = makeQueue({ send, storage });
    queue.add('app_opened');
    await queue.flush();
    await queue.flush();
    queue.add('task_added');
    expect([send.mock.calls.length, queue.pending]).toEqual([1, 2]);
    localStorage.clear();
  }
});
