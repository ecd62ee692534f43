import { afterEach, expect, test, vi } from 'vitest';
import { setEventLogSink } from '#plan/document/usage-hooks.ts';
import { captureErrors, scrubMessage } from './error-capture.ts';

afterEach(() => {
  setEventLogSink(undefined);
  history.replaceState(null, '', location.pathname + location.search);
});

test.each([
  ['Cannot read “Call   the doctor” of ann@example.org, row 12345678', 'Cannot read "…" of [email], row [n]'],
  ["reading 'title' of 'my secret plan'", `reading 'title' of "…"`],
  [`no \`${'x'.repeat(41)}\` in "a"`, 'no "…" in "…"'],
  ['line 1234', 'line 1234'],
  ['Cannot read “my secret plan', 'Cannot read "…"'],
])('%s', (message, scrubbed) => {
  expect(scrubMessage(message)).toBe(scrubbed);
});

test('a message with many quotes is processed quickly', () => {
  const start = performance.now();
  expect(scrubMessage('“'.repeat(100_000))).toBe('"…"');
  expect(performance.now() - start).toBeLessThan(1000);
});

test('each uncaught error is reported once, ten at most, and never with session data', () => {
  const sink = vi.fn();
  setEventLogSink(sink);
  captureErrors();
  history.replaceState(null, '', '#access_token=secret');
  const fail = (message: string) =>
    dispatchEvent(
      new ErrorEvent('error', { message, filename: 'https://x.example/a/main.js?v=1', lineno: 7 }),
    );
  fail('Broken');
  fail('Broken');
  expect(sink.mock.calls).toEqual([
    ['app_error', { message: 'Broken', where: 'main.js:7', page: 'today', build: '' }, undefined],
  ]);
  const reason = { message: 'Lost', stack: 'Error: Lost\n    at save (https://x.example/a/store.js:12:5)' };
  dispatchEvent(new PromiseRejectionEvent('unhandledrejection', { promise: Promise.resolve(), reason }));
  expect(sink.mock.lastCall?.[1]).toMatchObject({ message: 'Lost', where: 'store.js:12' });
  for (let i = 0; i < 9; i++) fail(`Broken again ${i}`);
  expect(sink).toHaveBeenCalledTimes(10);
});
