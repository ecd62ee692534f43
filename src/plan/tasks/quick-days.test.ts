import { afterEach, expect, test } from 'vitest';
import { setClockPrefs } from '#foundation/dates.ts';
import { setClock } from '#kit/clock.ts';
import { decisionDate } from './quick-days.ts';

afterEach(() => setClockPrefs());

test('quick choices follow the first day of the person’s week', () => {
  setClock('2026-04-16T12:00:00Z');
  expect(decisionDate('nextWeek', '2026-04-19')).toBe('2026-04-20');
  expect(decisionDate('nextMonth', '2026-01-31')).toBe('2026-02-01');
  expect([decisionDate('tomorrow'), decisionDate('noDate'), decisionDate('star')]).toEqual([
    '2026-04-17',
    null,
    undefined,
  ]);
  setClockPrefs('UTC', null, 0);
  expect(decisionDate('nextWeek', '2026-04-19')).toBe('2026-04-26');
});
