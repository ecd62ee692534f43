import { expect, test, vi } from 'vitest';
import { TextHistory } from './text-history.ts';

test('one step back takes away some of what was typed without a pause, not all of it', () => {
  vi.useFakeTimers();
  const history = new TextHistory();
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
