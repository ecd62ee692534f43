import { expect, test, vi } from 'vitest';
import { Browser, openBrowsers, Tab } from '#kit/browsers.ts';
import { emptyShareState, laneSummaries, parseKindRef } from '#plan/sharing/share-state.ts';
import { changeTexts, eachText, openTexts } from '#store/plan-database.ts';
import { forgetShares, KnownShares, oldSharesKey } from './share-storage.ts';

test('the known shares survive a reload, even if an older build has stored them, but not signing out', async () => {
  openBrowsers();
  const browser = new Browser();
  const read = () => new Tab(browser).run(() => new KnownShares().read());
  const texts = () =>
    new Tab(browser).run(async () => {
      const found: string[] = [];
      const database = await openTexts('orvane.shares');
      if (database) await changeTexts(database, (all) => eachText(all, ({ value }) => found.push(value)));
      return found.join();
    });
  browser.stored.set(oldSharesKey, '{broken');
  expect(await read()).toBeUndefined();
  const before = emptyShareState('me');
  browser.stored.set(oldSharesKey, JSON.stringify(before));
  expect(await read()).toEqual(before);

  const now = { ...before, cursor: { trip: '2026-03-03T08:00:00.000Z' } };
  new Tab(browser).run(() => new KnownShares().write(now));
  await vi.waitFor(async () => expect(await read()).toEqual(now));
  expect([...browser.stored.values()].join()).not.toContain('trip');

  new Tab(browser).run(forgetShares);
  expect(await read()).toBeUndefined();
  await vi.waitFor(async () => expect(await texts()).toBe(''));
  vi.unstubAllGlobals();
});

test('others only get the main columns of a list', () => {
  const lanes = [
    { id: 'a', name: 'A', order: 0, beside: true as const },
    { id: 'b', name: 'B', order: 1, slot: 'band' },
    { id: 'c', name: 'C', order: 2, slot: 'main', done: true as const, rule: 'done' },
  ];
  expect(laneSummaries(lanes)).toEqual([
    { id: 'a', name: 'A', order: 0, done: false },
    { id: 'c', name: 'C', order: 2, done: true, rule: 'done' },
  ]);
  expect(parseKindRef('list:a:b')).toEqual({ kind: 'list', id: 'a:b' });
  expect(parseKindRef('list')).toBeUndefined();
});
