import '#foundation/theme.css';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page as screen } from 'vitest/browser';
import { setClock } from '#kit/clock.ts';
import { makeGoal, makeTask } from '#kit/plans.ts';
import { openRoomPage } from '#kit/room-page.ts';
import { button, press, pressKey } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import { registerOpeners } from '#shell/openers.ts';
import { registerPages } from '#shell/page-builders.ts';
import { renderPriorityMatrix } from './matrix-page.ts';

registerPages({ matrix: renderPriorityMatrix });

const openTaskWindow = vi.fn();

beforeEach(() => {
  setClock('2026-03-04T10:00:00Z');
  registerOpeners({ openTaskWindow });
});

const store = () =>
  makeStore({
    goals: [makeGoal('Run', { targetDate: '2026-03-10' })],
    tasks: [
      makeTask('Long', { estimateMin: 300 }),
      ...Array.from({ length: 8 }, (_, n) => makeTask(`Short ${n}`, { estimateMin: 10 })),
    ],
  });

test("dots open their goal or task by pointer and by keys, and a square lists the ones that don't fit", async () => {
  await screen.viewport(1400, 900);
  const page = openRoomPage(store(), 'matrix');
  const dots = () => [...(button('+3 in Low, No deadline').parentElement?.querySelectorAll('.pm-dot') ?? [])];
  expect(dots().map(({ ariaLabel }) => ariaLabel?.split(' — ')[0])).toEqual([
    ...['Long', 'Short 0', 'Short 1', 'Short 2', 'Short 3', 'Short 4'],
  ]);
  press('+3 in Low, No deadline');
  press('Short 7');
  expect(openTaskWindow.mock.lastCall?.[1]).toBe('t-short-7');
  button('Long — 300 min').focus();
  pressKey('ArrowRight');
  expect(document.activeElement?.ariaLabel).toBe('Short 0 — 10 min');
  press('Run — 0 open');
  expect(page.at).toBe('goal?g-run');
});

test('on a phone, a press on a square lists its items', async () => {
  await screen.viewport(390, 800);
  openRoomPage(store(), 'matrix');
  press('Low, No deadline: 9, +3 beside those drawn');
  press('Long');
  expect(openTaskWindow.mock.lastCall?.[1]).toBe('t-long');
});

test('on a phone, a long list leaves room for a finger to close it', async () => {
  const { classList } = document.documentElement;
  classList.add('is-phone');
  onTestFinished(() => classList.remove('is-phone'));
  await screen.viewport(390, 800);
  const tasks = Array.from({ length: 40 }, (_, n) => makeTask(`Prepare the quarterly report ${n}`));
  openRoomPage(makeStore({ tasks }), 'matrix');
  press('Low, No deadline: 40, +34 beside those drawn');
  const { height = 0 } = document.querySelector('.row-menu')?.getBoundingClientRect() ?? {};
  expect(innerHeight - height).toBeGreaterThan(100);
});
