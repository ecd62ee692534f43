import { expect, test } from 'vitest';
import { linesOnOtherDays, repeatLinesHere } from './series-zones.ts';

test.each([
  [
    'FREQ=WEEKLY;INTERVAL=2;BYDAY=SU,TH;WKST=SU',
    '2026-03-05',
    -1,
    'FREQ=WEEKLY;INTERVAL=2;BYDAY=WE,SA;WKST=SA',
  ],
  ['FREQ=DAILY;UNTIL=20260401', '2026-03-05', -1, 'FREQ=DAILY;UNTIL=20260331'],
  ['FREQ=MONTHLY;BYMONTHDAY=13;COUNT=5', '2026-03-13', 1, 'FREQ=MONTHLY;BYMONTHDAY=14;COUNT=5'],
  ['FREQ=MONTHLY;BYMONTHDAY=1', '2026-03-01', -1, 'FREQ=MONTHLY;BYMONTHDAY=-1'],
  ['FREQ=MONTHLY;BYMONTHDAY=-1', '2026-03-31', 1, 'FREQ=MONTHLY;BYMONTHDAY=1'],
  // No rule says these.
  ['FREQ=MONTHLY;BYMONTHDAY=31', '2026-03-31', -1, undefined],
  ['FREQ=MONTHLY;BYDAY=2TH', '2026-03-12', -1, undefined],
])('%s from %s on, %i days later', (rule, day, days, expected) => {
  expect(linesOnOtherDays([`RRULE:${rule}`], day, days)).toEqual(expected && [`RRULE:${expected}`]);
});

test.each([
  ['FREQ=WEEKLY', 'FREQ=WEEKLY;BYDAY=TH'],
  ['FREQ=MONTHLY', 'FREQ=MONTHLY;BYMONTHDAY=5'],
])('an event that was moved by itself shows the day of its series for %s', (rule, expected) => {
  const [planned, moved] = [{ date: '2026-03-05' }, { date: '2026-03-06' }];
  const series = { start: planned, recurrence: [`RRULE:${rule}`] };
  expect(repeatLinesHere(series, { start: moved, originalStartTime: planned })).toEqual([
    `RRULE:${expected}`,
  ]);
});
