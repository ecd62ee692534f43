import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { openSheet } from '#foundation/ui/sheet.ts';
import { button, press, pressKey } from '#kit/screen.ts';
import { openPlannedSheet, renderPlannedCard } from './planned-card.ts';
import { stopPlannedCountdown } from './planned-countdown.ts';

beforeEach(() => void vi.useFakeTimers({ toFake: ['Date', 'setInterval', 'clearInterval'] }));
afterEach(() => {
  document.body.replaceChildren();
  stopPlannedCountdown();
  vi.useRealTimers();
});

const countdown = () => document.querySelector('[role="timer"]')?.textContent;
const sheets = () => document.querySelectorAll('[role="dialog"]').length;

test('a finished plan opens Today after five seconds, also when the card is redrawn meanwhile', () => {
  const goToday = vi.fn();
  const draw = () => document.body.replaceChildren(renderPlannedCard(goToday));
  draw();
  expect(countdown()).toBe('Going to Today in 5');
  vi.advanceTimersByTime(2000);
  draw();
  expect(countdown()).toBe('Going to Today in 3');
  vi.advanceTimersByTime(2750);
  expect(goToday).not.toHaveBeenCalled();
  vi.advanceTimersByTime(60_000);
  expect(goToday).toHaveBeenCalledTimes(1);
});

test('a countdown that ended unseen starts again, and after "Stay here" there is none', () => {
  const goToday = vi.fn();
  const draw = () => document.body.replaceChildren(renderPlannedCard(goToday));
  draw();
  document.body.replaceChildren();
  vi.advanceTimersByTime(60_000);
  draw();
  expect(countdown()).toBe('Going to Today in 5');
  press('Stay here');
  draw();
  vi.advanceTimersByTime(60_000);
  expect([countdown(), button('Stay here').hidden]).toEqual(['', true]);
  expect(goToday).not.toHaveBeenCalled();
});

test('Today is not opened while something is written in a window over the card', () => {
  const goToday = vi.fn();
  document.body.append(renderPlannedCard(goToday));
  const close = openSheet({ kind: 'test-back', head: 'New task', body: document.createElement('input') });
  vi.advanceTimersByTime(60_000);
  expect(goToday).not.toHaveBeenCalled();
  close();
  vi.advanceTimersByTime(5000);
  expect(goToday).toHaveBeenCalledTimes(1);
});

test('the sheet starts a new countdown each time, and ends it when it is closed', () => {
  const goToday = vi.fn();
  openPlannedSheet(goToday);
  vi.advanceTimersByTime(3000);
  openPlannedSheet(goToday);
  expect([sheets(), countdown()]).toEqual([1, 'Going to Today in 5']);
  pressKey('Escape');
  vi.advanceTimersByTime(60_000);
  openPlannedSheet(goToday);
  press('Stay here');
  vi.advanceTimersByTime(60_000);
  expect([sheets(), goToday.mock.calls.length]).toEqual([0, 0]);
  openPlannedSheet(goToday);
  press('Go to Today');
  expect([sheets(), goToday.mock.calls.length]).toEqual([0, 1]);
});
