import { expect, test, vi } from 'vitest';
import { Reads } from '#foundation/signals.ts';
import { makeStore } from '#kit/stores.ts';
import { AccountNotices } from './account-notices.ts';

test('notices that are read here are shown as read at once, and don’t belong to the next person', async () => {
  const row = (id: string, read_at: string | null = null) => ({
    id,
    type: 'announcement',
    text: id,
    link: null,
    created_at: '2026-03-04T10:00:00+00:00',
    read_at,
  });
  const rest = vi.fn(
    async (_method: string, _path: string, _body?: unknown): Promise<unknown> => [
      row('a'),
      row('b'),
      row('c', 'then'),
    ],
  );
  const account = { userId: 'ann', rest };
  const notices = new AccountNotices(account, makeStore());
  const look = () => Reads.of(() => notices.list()).reads;
  const before = look();
  await notices.refresh();
  expect(before.hold).toBe(false);
  // Getting the same answer again must not redraw the screen.
  const then = look();
  await notices.refresh();
  expect(then.hold).toBe(true);
  expect(notices.list()[0]).toMatchObject({ id: 'a', createdAt: '2026-03-04T10:00:00.000Z', readAt: null });

  rest.mockRejectedValue(new Error('Offline'));
  await notices.markRead();
  expect(rest).toHaveBeenLastCalledWith('PATCH', 'notifications?id=in.(a,b)', {
    read_at: expect.any(String),
  });
  expect(notices.list().every(({ readAt }) => readAt)).toBe(true);
  await notices.refresh();
  expect(notices.list()).toHaveLength(3);

  // The account doesn't know about it yet, or returns an older state.
  rest.mockResolvedValue([row('a'), row('b', 'then'), row('c', 'then')]);
  await notices.refresh();
  expect(notices.list().every(({ readAt }) => readAt)).toBe(true);
  expect(rest).toHaveBeenLastCalledWith('PATCH', 'notifications?id=in.(a)', { read_at: expect.any(String) });

  account.userId = 'ben';
  expect(notices.list()).toEqual([]);
});

test('notices that the person has turned off are neither shown nor marked as read', async () => {
  const row = (type: string) => ({
    id: type,
    type,
    text: '',
    link: null,
    created_at: '2026-03-04',
    read_at: null,
  });
  const rest = vi.fn(async (): Promise<unknown> => ['shared', 'assigned', 'mention'].map(row));
  const store = makeStore({ settings: { noticeAssigned: false } });
  const notices = new AccountNotices({ userId: 'ann', rest }, store);
  await notices.refresh();
  expect(notices.list().map(({ id }) => id)).toEqual(['shared', 'mention']);
  await notices.markRead();
  store.updateSettings({ noticeShared: false, noticeAssigned: true });
  expect(notices.list().map(({ id, readAt }) => [id, readAt !== null])).toEqual([
    ['assigned', false],
    ['mention', true],
  ]);
  store.updateSettings({ noticeMention: false });
  expect(notices.list().map(({ id }) => id)).toEqual(['assigned']);
});
