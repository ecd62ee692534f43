import { expect, test } from 'vitest';
import { channelState, emptySyncFacts, type SyncFacts, shouldSyncChannel } from './sync-facts.ts';
import { summarizeSyncStatus, timeAgo } from './sync-summary.ts';

const now = new Date('2026-03-04T12:00:00.000Z');
const ago = (seconds: number) => new Date(now.getTime() - seconds * 1000).toISOString();
const facts = (fields: Partial<SyncFacts> = {}): SyncFacts => ({
  ...emptySyncFacts,
  configured: true,
  connected: true,
  lastSyncedAt: ago(10),
  ...fields,
});

test.each([
  ['off', { connected: false, lastSyncedAt: null }],
  ['needs-auth', { connected: false, needsAuth: true, running: true }],
  ['working', { running: true, lastError: 'No answer' }],
  ['offline', { offline: true, lastError: 'No answer' }],
  ['error', { lastError: 'No answer', clockOff: 'a year ahead' }],
  ['wrong-clock', { pendingSince: ago(11), clockOff: 'a year ahead' }],
  ['idle', { pendingSince: ago(9) }],
  ['pending', { pendingSince: ago(11) }],
])('a channel is %s with %j', (state, fields) => {
  expect(channelState('orvane', facts(fields), now)).toBe(state);
});

test.each([
  [false, { lastSyncedAt: ago(59) }],
  [true, { lastSyncedAt: ago(60) }],
  [true, { lastSyncedAt: ago(-3600) }],
  [true, { pendingSince: ago(1) }],
  [false, { pendingSince: ago(1), needsAuth: true }],
])('that a channel is synced now is %s with %j', (due, fields) => {
  expect(shouldSyncChannel('tasks', facts(fields), now)).toBe(due);
  expect(shouldSyncChannel('tasks', facts(fields), now, true)).toBe(true);
  expect(shouldSyncChannel('tasks', facts({ ...fields, running: true }), now, true)).toBe(false);
});

const off = emptySyncFacts;
const expired = facts({ needsAuth: true });
const failed = facts({ lastError: 'No answer' });

test.each([
  ['This browser only', { orvane: off, calendar: off, tasks: off }],
  ['Everything synced', { orvane: facts(), calendar: off, tasks: facts({ pendingSince: ago(30) }) }],
  [
    '1 change waiting',
    { orvane: facts(), calendar: off, tasks: facts({ pendingSince: ago(61), pendingCount: 1 }) },
  ],
  ['Offline — saved here', { orvane: facts(), calendar: facts({ offline: true }), tasks: off }],
  ['Offline', { orvane: off, calendar: facts({ offline: true }), tasks: off }],
  ['Google Calendar stopped', { orvane: facts({ running: true }), calendar: failed, tasks: off }],
  ['Clock is a year ahead', { orvane: facts({ clockOff: 'a year ahead' }), calendar: off, tasks: off }],
  ['Sign in again', { orvane: expired, calendar: off, tasks: off }],
  ['Reconnect Google', { orvane: off, calendar: off, tasks: expired }],
  ['Sync stopped — tap', { orvane: expired, calendar: off, tasks: failed }],
])('all channels together read "%s"', (label, channels) => {
  expect(summarizeSyncStatus(channels, now).label).toBe(label);
});

test('each channel that is on has its line, and those that need the person are named', () => {
  const summary = summarizeSyncStatus(
    { orvane: facts({ lastSyncedAt: ago(5400) }), calendar: failed, tasks: off },
    now,
  );
  expect(summary).toMatchObject({
    tone: 'attention',
    detail: 'Orvane: synced 1 hr ago\nGoogle Calendar: No answer',
    pending: 0,
    blocked: ['calendar'],
  });
});

test.each([
  [-5, 'just now'],
  [59, 'just now'],
  [119, '1 min ago'],
  [25 * 3600, 'yesterday'],
  [48 * 3600, '2 days ago'],
])('%i seconds ago is "%s"', (seconds, words) => {
  expect(timeAgo(ago(seconds), now)).toBe(words);
});
