import { expect, test, vi } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { emptyDeviceStorage } from '#kit/device-storage.ts';

/** Loads the module again, as a new page does. */
async function loadPage(address: string) {
  vi.resetModules();
  vi.stubGlobal('location', { href: `https://orvane.test${address}` });
  return import('./connect-ask.ts');
}

test('the request of an AI app is kept for fifteen minutes, so that the person can sign in first', async () => {
  const replaceState = vi.fn();
  const kept = emptyDeviceStorage();
  vi.stubGlobal('history', { state: null, replaceState });

  setClock('2026-03-03T10:00:00Z');
  const first = await loadPage('/?a=1&connect=eyJyIjoi#today');
  first.captureConnectAsk();
  expect(String(replaceState.mock.lastCall?.[2])).toBe('https://orvane.test/?a=1#today');

  setClock('2026-03-03T10:15:00Z');
  const second = await loadPage('/');
  second.captureConnectAsk();
  expect(second.pendingConnectAsk()).toBe('eyJyIjoi');
  setClock('2026-03-03T10:15:01Z');
  expect(second.pendingConnectAsk()).toBeUndefined();
  expect(kept.size).toBe(0);
  expect(first.pendingConnectAsk()).toBe('eyJyIjoi');
  first.clearPendingConnect();
  expect(first.pendingConnectAsk()).toBeUndefined();
});
