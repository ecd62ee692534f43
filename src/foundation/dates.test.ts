/*
 * Checks calendar days, zone conversion and the texts made from them at a fixed moment, 13:00 UTC
 * on Wednesday 5 June 2024. Each test starts in London with the 12-hour clock and weeks from
 * Monday, because `setClockPrefs` uses those defaults for omitted arguments. The preferences are
 * module state, and every call replaces all three of them, so a test that changes one must pass
 * the others again if it needs them.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import * as dates from '#foundation/dates.ts';

beforeEach(() => {
  vi.useFakeTimers({ now: new Date('2024-06-05T13:00:00Z') });
  dates.setClockPrefs('Europe/London');
});

afterEach(() => {
  vi.useRealTimers();
  dates.setClockPrefs();
});

test('today and the current time follow the chosen zone', () => {
  expect(dates.todayKey()).toBe('2024-06-05');
  expect(dates.nowStamp()).toBe('2024-06-05T14:00');
  // The faked time stays within the same minute, for which `todayKey` keeps its answer. The new
  // day appears only because `setClockPrefs` also discards the kept minute.
  dates.setClockPrefs('Pacific/Auckland');
  expect(dates.todayKey()).toBe('2024-06-06');
  expect(dates.nowStamp()).toBe('2024-06-06T01:00');
  expect(dates.dateKeyOf('2024-06-05T12:30:00.000Z')).toBe('2024-06-06');
  expect(dates.dateKeyOf('2024-06-05')).toBe('2024-06-05');
  vi.setSystemTime(new Date('2024-06-06T12:00:00Z'));
  expect(dates.todayKey()).toBe('2024-06-07');
});

test.each([
  ['Europe/London', '2024-06-05T09:00', '2024-06-05T08:00:00.000Z'],
  ['America/New_York', '2024-06-05T09:00', '2024-06-05T13:00:00.000Z'],
  // Some hours before and after the clocks change.
  ['America/New_York', '2024-03-10T01:30', '2024-03-10T06:30:00.000Z'],
  ['America/New_York', '2024-03-10T04:00', '2024-03-10T08:00:00.000Z'],
  ['Pacific/Auckland', '2024-04-07T09:00', '2024-04-06T21:00:00.000Z'],
  // The first minute is skipped, so the next one is used. The second one occurs twice.
  ['Europe/Berlin', '2024-03-31T02:30', '2024-03-31T01:00:00.000Z'],
  ['Europe/Berlin', '2024-10-27T02:30', '2024-10-27T00:30:00.000Z'],
  ['America/New_York', '2024-11-03T01:30', '2024-11-03T05:30:00.000Z'],
  ['Europe/London', 'soon', '2024-06-05T13:00:00.000Z'],
])('a clock in %s shows %s at %s', (zone, stamp, moment) => {
  dates.setClockPrefs(zone);
  // For the skipped 02:30 in Berlin, the offsets 60 and 120 give 01:30Z and 00:30Z, which show
  // 03:30 and 01:30. Neither matches, so the search goes on minute by minute from 00:30Z to
  // 01:00Z, which shows 03:00. For the repeated 02:30, the offset of the day before is tried first
  // and finds the earlier moment.
  expect(dates.stampToLocalDate(stamp).toISOString()).toBe(moment);
});

test('zone offsets depend on the moment, and unknown zones never differ', () => {
  // These moments lie 30 seconds on either side of the change. The seconds must not affect the
  // offset, which is calculated from whole minutes.
  const before = new Date('2024-03-31T00:59:30Z');
  const after = new Date('2024-03-31T01:00:30Z');
  expect(dates.zoneOffsetMinutes('Europe/Berlin', before)).toBe(60);
  expect(dates.zoneOffsetMinutes('Europe/Berlin', after)).toBe(120);
  expect(dates.zonesDiffer('Europe/Berlin', 'Europe/Paris')).toBe(false);
  expect(dates.zonesDiffer('Europe/Berlin', 'Europe/London')).toBe(true);
  expect(dates.zonesDiffer('Nowhere/Land', 'Europe/London')).toBe(false);
  dates.setClockPrefs('Nowhere/Land', '24h', 0);
  expect(dates.currentTimeZone()).toBe(dates.deviceTimeZone());
  expect([dates.isClock12h(), dates.weekStartDay()]).toEqual([false, 0]);
  expect(dates.timeZoneList('Nowhere/Land')[0]).toBe('Nowhere/Land');
});

test('days are counted by the calendar, not in hours', () => {
  expect(dates.addDays('2024-03-30', 1)).toBe('2024-03-31');
  expect(dates.addDays('2024-03-01', -1)).toBe('2024-02-29');
  expect(dates.daysBetween('2024-06-01')).toBe(4);
  // 2 June is a Sunday, weekday 0. With weeks from Monday that is (0 - 1 + 7) % 7 = 6 days back,
  // and with weeks from Sunday it is none.
  expect(dates.weekStart('2024-06-02')).toBe('2024-05-27');
  expect(dates.weekdayInitials().join('')).toBe('MTWTFSS');
  dates.setClockPrefs('Europe/London', '12h', 0);
  expect(dates.weekStart('2024-06-02')).toBe('2024-06-02');
  expect(dates.thisWeekendDay('2024-06-02')).toBe('2024-06-08');
  expect(dates.thisWeekendDay('2024-06-08')).toBe('2024-06-08');
});

test.each([
  ['2024-01-31', 1, undefined, '2024-02-29'],
  ['2026-01-31', 1, undefined, '2026-02-28'],
  ['2026-02-28', 1, 31, '2026-03-31'],
  ['2026-03-15', -3, undefined, '2025-12-15'],
  ['2026-12-01', 1, undefined, '2027-01-01'],
])('%s and %i months (on day %s) is %s', (day, n, dayOfMonth, result) => {
  // Three months before March gives the month index -1, which becomes index 11 of the year before.
  // The day 31 brings a date that was shortened to 28 February back to the end of March.
  expect(dates.addMonths(day, n, dayOfMonth)).toBe(result);
  expect(dates.monthEnd('2026-02-10')).toBe('2026-02-28');
});

test('times can be moved to other days', () => {
  expect(dates.shiftStamp('2024-05-01T23:30', 45)).toBe('2024-05-02T00:15');
  // 10 - 20 = -10 minutes rounds down to one day earlier, and -10 wraps to 1430, which is 23:50.
  expect(dates.shiftStamp('2024-05-01T00:10', -20)).toBe('2024-04-30T23:50');
  expect(dates.shiftStamp('soon', 5)).toBe('soon');
  expect(dates.clockOf(1500)).toBe('25:00');
});

describe('texts', () => {
  test.each([
    [-13, '13 days ago'],
    [-14, '2 weeks ago'],
    [-30, '1 month ago'],
    [-45, '2 months ago'],
    [-400, '1 year ago'],
    [-1, 'yesterday'],
    [0, 'today'],
    [1, 'tomorrow'],
    [2, 'in 2 days'],
  ])('%i days from today reads %s', (days, text) => {
    // The unit is chosen by the distance in days and the count is rounded afterwards: 45 / 30 =
    // 1.5 becomes 2 months, and 400 / 365 becomes 1 year.
    expect(dates.relativeDay(dates.addDays(dates.todayKey(), days))).toBe(text);
  });

  test('days, ranges and lengths', () => {
    expect([1, 2, 3, 4, 11, 12, 13, 21, 22, 111].map(dates.ordinalText).join(' ')).toBe(
      '1st 2nd 3rd 4th 11th 12th 13th 21st 22nd 111th',
    );
    expect(dates.longDateLabel('2026-01-05')).toBe('Monday Jan 5th');
    expect(dates.dateRangeLabel('2024-01-05', '2024-01-09')).toBe('Jan 5–9');
    const from = (day: string) => dates.monthDayOrYear(day, '2024-12-25');
    const days = ['2024-01-05', '2024-03-05', '2025-01-05', '2025-12-05'];
    // 5 January 2024 is 355 days before 25 December, too far even within the same year, where the
    // limit is 305. 5 March is 295 days away and keeps its day.
    expect(days.map(from)).toEqual(['Jan 2024', 'Mar 5', 'Jan 5', 'Dec 2025']);
    expect(dates.shortDayOrYear('2025-01-05', '2024-12-25')).toBe('Sun Jan 5');
    expect(dates.shortDayOrYear('2025-12-31', '2024-12-25')).toBe('Wed Dec 31 2025');
    expect(dates.longDayOrYear('2025-12-31', '2024-12-25')).toBe('Wednesday Dec 31st 2025');
    expect(dates.dateRangeLabel('2024-01-30', '2024-02-02')).toBe('Jan 30 – Feb 2');
    expect([5, 60, 135].map(dates.durationLabel)).toEqual(['5m', '1h', '2h 15m']);
  });

  test('times are shown in the chosen format', () => {
    // Rounding to whole minutes comes before the split into hours and minutes. 9.995 hours are
    // 599.7 minutes, so 600 and "10 AM" rather than a minute of 60.
    expect([9.5, 9.995, 23.995].map(dates.clockTextOfHours)).toEqual(['9:30 AM', '10 AM', '12 AM']);
    const times = ['9:05', '12:30', '21:00', '24:00', '25:00', 'noon'];
    expect(times.map(dates.clockText)).toEqual(['9:05 AM', '12:30 PM', '9 PM', '12 AM', '25:00', 'noon']);
    dates.setClockPrefs('Europe/London', '24h');
    expect(times.map(dates.clockText)).toEqual(['09:05', '12:30', '21:00', '00:00', '25:00', 'noon']);
    expect(dates.clockTextOfMoment('2024-06-05T08:05:00Z')).toBe('09:05');
    expect(dates.clockTextOfMoment('never')).toBe('');
  });
});
