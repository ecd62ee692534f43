/*
 * Runs `sendPatiently` on a simulated clock with a request that keeps failing, and compares the
 * second of each attempt with the expected ones.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { QuotaError } from '#plan/calendar/google-access.ts';
import { sendPatiently } from './patient-sending.ts';
import { noteUnsentEvent } from './unsent-events.ts';

// After a quota error the pauses double from 3 seconds (3, 6, 12) up to 600, hence 765, 1365,
// 1965. Without an answer they stay at 3.
test.each([
  ['exceeds the limit', new QuotaError('Too many requests'), [3, 9, 21, 45, 93, 189, 381, 765, 1365, 1965]],
  ['gets no answer', new TypeError('Failed to fetch'), [3, 6, 9, 12, 15, 18, 21, 24, 27, 30]],
])('a request that %s is sent again after a while', async (_, error, expected) => {
  vi.useFakeTimers({ now: 0 });
  onTestFinished(() => void vi.useRealTimers());
  const event = { id: 'choir', sourceId: 'primary', title: 'Choir', date: '2026-03-05' };
  const unsent = noteUnsentEvent({ event, firstDay: event.date, scope: 'all' });
  const sentAt: number[] = [];
  const request = async () => {
    // `push` returns the new count, so the eleventh attempt succeeds.
    if (sentAt.push(Date.now() / 1000) > expected.length) return 'done';
    throw error;
  };
  const sending = sendPatiently(request, unsent);
  await vi.runAllTimersAsync();
  expect(await sending).toBe('done');
  expect(sentAt).toEqual([0, ...expected]);
});
