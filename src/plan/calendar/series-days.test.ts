import { expect, test } from 'vitest';
import { expandRecurrence } from './series-days.ts';

test.each([
  ['FREQ=DAILY;INTERVAL=3', '2026-03-30', '2026-04-06', ['03-30', '04-02', '04-05']],
  ['FREQ=DAILY;UNTIL=20260401T235959Z', '2026-03-30', '2026-12-31', ['03-30', '03-31', '04-01']],
  ['FREQ=WEEKLY;BYDAY=MO,WE;COUNT=3', '2026-03-04', '2026-12-31', ['03-04', '03-09', '03-11']],
  ['FREQ=WEEKLY;INTERVAL=2', '2026-03-07', '2026-04-10', ['03-07', '03-21', '04-04']],
  ['FREQ=MONTHLY', '2026-01-31', '2026-05-31', ['01-31', '03-31', '05-31']],
  ['FREQ=MONTHLY;BYMONTHDAY=-1', '2026-01-31', '2026-04-30', ['01-31', '02-28', '03-31', '04-30']],
  ['FREQ=MONTHLY;BYDAY=-1FR', '2026-01-01', '2026-03-31', ['01-30', '02-27', '03-27']],
  ['FREQ=MONTHLY;BYDAY=5MO', '2026-01-01', '2026-06-30', ['03-30', '06-29']],
  ['FREQ=MONTHLY;BYMONTHDAY=2;COUNT=2', '2026-01-15', '2026-12-31', ['02-02', '03-02']],
  ['FREQ=HOURLY', '2026-01-15', '2026-12-31', ['01-15']],
])('%s from %s', (rule, start, end, days) => {
  expect(expandRecurrence(['EXDATE:20260101', `RRULE:${rule}`], start, end)).toEqual(
    days.map((day) => `2026-${day}`),
  );
});

test('a yearly event on 29 February comes in leap years only, and an event without a rule only once', () => {
  const leapDays = ['2024-02-29', '2028-02-29'];
  expect(expandRecurrence(['RRULE:FREQ=YEARLY'], '2024-02-29', '2031-01-01')).toEqual(leapDays);
  expect(expandRecurrence([], '2024-02-29', '2031-01-01')).toEqual(['2024-02-29']);
  expect(expandRecurrence([], '2024-02-29', '2024-02-28')).toEqual([]);
});
