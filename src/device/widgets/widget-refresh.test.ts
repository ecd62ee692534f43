import { expect, onTestFinished, test, vi } from 'vitest';
import { startWidgetRefresh } from './widget-refresh.ts';

test('after a change, other devices are asked once to redraw their widgets, not for each of many changes', async () => {
  vi.useFakeTimers();
  onTestFinished(() => {
    vi.useRealTimers();
    vi.unstubAllGlobals();
  });
  const asked: number[] = [];
  const began = Date.now();
  vi.stubGlobal('fetch', async (address: string) => {
    // A request from an earlier test may still be running.
    if (String(address).includes('/push/widgets')) asked.push((Date.now() - began) / 1000);
  });
  let token: string | undefined;
  let push = () => {};
  startWidgetRefresh({
    onPushed: (listener) => {
      push = listener;
    },
    accessToken: async () => token,
  });
  push();
  await vi.advanceTimersByTimeAsync(30_000);
  expect(asked).toEqual([]);
  token = 'token';
  // These changes are at 30, 35 and 38 seconds, at 40 and at 100.
  for (const wait of [5_000, 3_000, 2_000, 60_000, 30_000]) {
    push();
    await vi.advanceTimersByTimeAsync(wait);
  }
  expect(asked).toEqual([33, 53, 103]);
});
