/*
 * Checks the length, clock and end of a focus session. Moments are in milliseconds from 0, and
 * that zero is matched to minute 600 of the day, 10:00.
 */
import { expect, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { makePlan, makeTask } from '#kit/plans.ts';
import { focusClock, focusLength, focusSession, focusStatusText, newFocusSession } from './focus-session.ts';

const minutes = (count: number) => count * 60_000;

test('a session lasts as long as its task is estimated to take, if that is sensible', () => {
  const lengthFor = (estimateMin: number) =>
    newFocusSession(makeTask('Write', { estimateMin }), 0, 600).totalMs / minutes(1);
  // Both limits, 5 and 90, are accepted; an estimate outside them gives the usual 25 minutes.
  expect([0, 4, 5, 30, 90, 120].map(lengthFor)).toEqual([25, 25, 5, 30, 90, 25]);
});

test('its clock runs, pauses and goes into overtime', () => {
  setClock('2026-03-04T10:00:00Z');
  const begun = newFocusSession(makeTask('Write', { estimateMin: 25 }), 0, 600);
  const said = (session: typeof begun, now: number) =>
    focusStatusText(focusClock(session, now, 600 + Math.floor(now / minutes(1))));
  expect(said(begun, 0)).toBe('25:00 left · ends 10:25 AM');
  // 4 minutes and 4.5 seconds remain, and seconds are rounded up.
  expect(said(begun, minutes(20) + 55_500)).toBe('4:05 left · ends 10:25 AM');
  expect(said(begun, minutes(25) + 30_000)).toBe('+0:30 over');
  const paused = { ...begun, elapsedMs: minutes(12), resumedAt: null };
  // A paused session still has 13 minutes left, so its end moves with the clock: 640 + 13 is
  // minute 653.
  expect(said(paused, minutes(40))).toBe('13:00 left · ends 10:53 AM');

  const clock = (spent: number) => focusClock({ ...paused, elapsedMs: spent }, 0, 600);
  // With 7 minutes spent, asking for 5 gives 8, so that a minute is left.
  expect(focusLength(clock(minutes(7)), minutes(5))).toBe(minutes(8));
  expect(focusLength(clock(0), minutes(1))).toBe(minutes(5));
});

test('it ends with its day, and with its task', () => {
  setClock('2026-03-04T10:00:00Z');
  const task = makeTask('Write');
  const plan = makePlan({ tasks: [task], settings: { focusSession: newFocusSession(task, 0, 600) } });
  expect(focusSession(plan)).toBeDefined();
  expect(focusSession(plan, '2026-03-05')).toBeUndefined();
  task.status = 'done';
  expect(focusSession(plan)).toBeUndefined();
});
