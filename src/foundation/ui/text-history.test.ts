import { expect, test, vi } from 'vitest';
import { TextHistory } from './text-history.ts';

test('undoing once removes only a part of a long text that was typed without a pause', () => {
  vi.useFakeTimers();
  const history = new TextHistory((_, one) => one);
  let html = '';
  const now = () => ({ html, start: 0, end: 0 });
  for (let second = 0; second < 12; second += 0.5) {
    history.before('typing', now);
    html += 'x';
    vi.advanceTimersByTime(500);
  }
  const lengths = [];
  for (let moment = history.undo(now()); moment; moment = history.undo(moment))
    lengths.push(moment.html.length);
  expect(lengths).toEqual([20, 10, 0]);
  vi.useRealTimers();
});
