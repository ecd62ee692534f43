/*
 * Checks how a page gets its date scope, how long a scope lasts while work runs, and on which day
 * a scope begins. The scope and the clock preferences are shared state, so each test has to leave
 * them as it found them.
 */
import { afterEach, expect, test } from 'vitest';
import { setClockPrefs } from '#foundation/dates.ts';
import {
  pageDateScope,
  pageDates,
  scopeFirstDay,
  scopeUnit,
  viewScopeNow,
  withViewScope,
} from './page-dates.ts';

// Puts back the default first day of the week, which the last test changes.
afterEach(() => setClockPrefs());

test('a page has the scope chosen for it, and "any date" is a choice too', () => {
  expect(pageDates({ viewDates: { today: '' } }, 'today')).toBeNull();
  // An unknown stored value counts as no choice, so the default of the page applies.
  expect(pageDates({ viewDates: { today: 'someday' } }, 'today')).toBe('today');
  expect(pageDates({}, 'week')).toBe('thisWeek');
  expect(pageDates({}, 'calendar')).toBeNull();
});

test('the layout of a page follows the page; views and boards have their own dates', () => {
  const settings = { viewDates: { calendar: 'tomorrow' } };
  expect(pageDateScope(settings, { target: 'calendar', dates: 'nextWeek' })).toBe('tomorrow');
  expect(pageDateScope(settings, { target: 'list:l-abc', dates: 'nextWeek' })).toBe('nextWeek');
  expect(pageDateScope(settings, { dates: 'thisMonth' })).toBe('thisMonth');
  expect(pageDateScope(settings, { dates: '' })).toBeNull();
});

test('a scope ends with its work, even if the work fails', () => {
  withViewScope('thisMonth', () => {
    expect(scopeUnit()).toBe('month');
    expect(() =>
      withViewScope('tomorrow', () => {
        expect(scopeUnit()).toBe('day');
        throw new Error('drawing failed');
      }),
    ).toThrow('drawing failed');
    expect(viewScopeNow()).toBe('thisMonth');
  });
  expect(viewScopeNow()).toBeNull();
});

test('next week begins on the first day of the week in use', () => {
  const sunday = '2026-03-08';
  // Weeks begin on Monday here, so this Sunday ends its week and the next starts a day later. With
  // Sunday as first day it is seven days later.
  expect(scopeFirstDay('nextWeek', sunday)).toBe('2026-03-09');
  setClockPrefs(null, null, 0);
  expect(scopeFirstDay('nextWeek', sunday)).toBe('2026-03-15');
  expect(scopeFirstDay('tomorrow', sunday)).toBe('2026-03-09');
  expect(scopeFirstDay('thisMonth', sunday)).toBe(sunday);
});
