import { expect, test } from 'vitest';
import { Browser, openBrowsers, Tab } from '#kit/browsers.ts';
import { makePlan } from '#kit/plans.ts';
import {
  agreedTime,
  decideSync,
  freshSyncMeta,
  keepCopy,
  nextRev,
  pruneKeptCopies,
  readSyncMeta,
  refuseStrangePlan,
} from './sync-meta.ts';

test.each([
  [{}, null, 'push'],
  [{}, 5, 'idle'],
  [{ isAhead: true }, 5, 'push'],
  [{}, 7, 'take in'],
  [{}, 3, 'take in'],
  [{ origin: undefined }, 3, 'take in'],
] as const)(
  'with %o here and revision %s in the account, the next cycle is to %s',
  (given, rev, decision) => {
    expect(decideSync({ origin: { rev: 5 }, isAhead: false, ...given }, rev)).toBe(decision);
  },
);

test('a write gets a higher revision than all earlier ones', () => {
  expect([7, 5, 3, null].map((rev) => nextRev({ rev: 5 }, rev))).toEqual([8, 6, 6, 6]);
});

test('an edit that was being saved while another tab synced counts as made after that sync', () => {
  const at = (second: number) => `2026-03-04T10:00:0${second}.000Z`;
  const meta = { ...freshSyncMeta, deviceId: 'dev', lastSyncedAt: at(1), agreedAt: at(5) };
  expect(agreedTime(meta)).toBe(at(5));
  expect(agreedTime({ ...meta, dirtySince: at(9) })).toBe(at(5));
  expect(agreedTime({ ...meta, dirtySince: at(4) })).toBe(at(3));
});

test('the device keeps its id and the last two copies, or as many as fit', () => {
  openBrowsers(1000);
  const browser = new Browser();
  new Tab(browser).run(() => {
    const keys = ['a', 'b', 'c'].map((displayName) => {
      const until = Date.now() + 5;
      while (Date.now() < until);
      return keepCopy(makePlan({ settings: { displayName } }));
    });
    expect([...browser.stored.keys()]).toEqual(keys.slice(1));
    pruneKeptCopies(1);
    expect([...browser.stored.keys()]).toEqual(keys.slice(2));

    browser.room = 100;
    expect(keepCopy(makePlan())).toBeUndefined();
    expect(browser.stored.size).toBe(0);
    expect(readSyncMeta().deviceId).toMatch(/^dev-\w{8,}$/);
  });
});

test('a plan from a newer build isn’t touched', () => {
  expect(() => refuseStrangePlan(makePlan())).not.toThrow();
  expect(() => refuseStrangePlan({})).toThrow('can’t be read');
  expect(() => refuseStrangePlan({ ...makePlan(), version: 27 })).toThrow('A newer version of Orvane');
});
