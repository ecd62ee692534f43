import { beforeEach, expect, test, vi } from 'vitest';
import { emptyDeviceStorage } from '#kit/device-storage.ts';
import { emptySyncFacts } from '#plan/sync/sync-facts.ts';
import {
  gtaskCopiesSentence,
  type SyncSituation,
  shortAge,
  syncNoticeTexts,
} from '#plan/sync/sync-notices.ts';
import {
  LocalNotices,
  localNotices,
  markNoticeRead,
  setServerNotices,
  setShareInvites,
  unreadNoticeCount,
} from './notices.ts';

const now = new Date('2026-03-03T10:00:00Z');
const fine = { ...emptySyncFacts, configured: true, connected: true };
const calm: SyncSituation = {
  account: fine,
  calendar: fine,
  tasks: fine,
  googleConnected: true,
  googleSeen: true,
  problemsShown: true,
  copies: [],
};
const notice = (id: string, createdAt = now.toISOString()) => ({
  id,
  type: 'mention',
  text: id,
  link: null,
  createdAt,
});

beforeEach(() => void emptyDeviceStorage());

test('a problem is reported once, stays as long as its channel is affected, and disappears when it is solved', () => {
  const notices = new LocalNotices();
  const see = (change: Partial<SyncSituation>) => {
    notices.reconcile(syncNoticeTexts({ ...calm, ...change }, now), now);
    return notices.items.map(({ text }) => text);
  };
  expect(see({ account: { ...fine, lastError: 'Busy' } })).toEqual(['Sync with your account failed. Busy']);
  notices.markAllRead(now);
  expect(see({ account: { ...fine, lastError: 'Full' } })).toEqual(['Sync with your account failed. Full']);
  expect(notices).toMatchObject({ unread: 0, warning: true });
  expect(see({ account: { ...fine, running: true } })).toHaveLength(1);
  expect(see({})).toEqual([]);
  expect(see({ account: { ...fine, clockOff: 'a year ahead' } })).toEqual([
    'This device’s clock is a year ahead. Set it right, or changes get lost.',
  ]);
  expect(see({})).toEqual([]);

  const failed = { ...fine, lastError: 'x' };
  expect(see({ calendar: failed, tasks: failed })).toEqual(['Google Calendar and Tasks sync failed.']);
  expect(see({ calendar: failed, tasks: { ...fine, needsAuth: true } })).toEqual([
    'Google needs reconnecting.',
  ]);
  expect(see({ calendar: failed, problemsShown: false, copies: ['Call'] })).toEqual([
    '“Call” is in Google Tasks twice.',
  ]);
});

test('after the notice about disconnected Google was dismissed, it doesn’t come back, even after a reload', () => {
  const notices = new LocalNotices();
  notices.setGoogleSeen(true);
  notices.reconcile(syncNoticeTexts({ ...calm, googleConnected: false }, now), now);
  expect(new LocalNotices().items).toMatchObject([{ type: 'google-off', text: 'Google is disconnected.' }]);
  notices.dismiss(notices.items[0]?.id ?? '');
  const { items, googleSeen } = new LocalNotices();
  expect(items).toEqual([]);
  expect(syncNoticeTexts({ ...calm, googleConnected: false, googleSeen }, now).texts).toEqual({});
});

test('a notice is only added once, and the oldest ones are dropped', () => {
  const notices = new LocalNotices();
  notices.add(notice('old', '2026-01-01T00:00:00Z'));
  notices.add(notice('old'));
  expect(notices.items).toMatchObject([{ createdAt: '2026-01-01T00:00:00Z' }]);
  for (let count = 0; count < 100; count++) notices.add(notice(`n${count}`));
  expect(notices.items).toHaveLength(100);
  expect(notices.items.some(({ id }) => id === 'old')).toBe(false);
});

test('invitations and notices from the account are counted once, and are marked as read where they are stored', () => {
  const markRead = vi.fn();
  setShareInvites({ list: () => [{ id: 's', text: 'Join' }], respond: vi.fn() });
  expect(unreadNoticeCount()).toBe(1);
  const far = { ...notice('far'), readAt: null };
  const asked = { ...far, id: 'asked', type: 'shared', link: '#shared?q=s' };
  setServerNotices({ list: () => [far, asked], markRead });
  localNotices.add(notice('near'));
  expect(unreadNoticeCount()).toBe(3);
  markNoticeRead('near');
  expect(markRead).not.toHaveBeenCalled();
  markNoticeRead('far');
  expect(markRead).toHaveBeenCalledWith(['far']);
  expect(unreadNoticeCount()).toBe(2);
});

test('numbers of copies and ages are shown in short form', () => {
  expect(gtaskCopiesSentence([])).toBeUndefined();
  expect(gtaskCopiesSentence(['a', 'b'])).toBe('“a” and “b” are in Google Tasks twice.');
  expect(gtaskCopiesSentence(['a', 'b', 'c', 'd'])).toBe('“a”, “b” and 2 more are in Google Tasks twice.');
  const ages = [-9, 59, 90, 30 * 3600, 36 * 3600].map((seconds) =>
    shortAge(new Date(now.getTime() - seconds * 1000).toISOString(), now),
  );
  expect(ages).toEqual(['now', 'now', '2m', '1d', '2d']);
});
