import { expect, test } from 'vitest';
import { expandRecurrence } from './series-days.ts';
import { moveSeries } from './series-moves.ts';

test.each([
  // Only the events of one weekday move to another one. If the series is already on that weekday, nothing moves.
  ['WEEKLY;BYDAY=MO,TH', '01-15', '01-16', 'WEEKLY;BYDAY=MO,FR', ['01-05', '01-09', '01-12']],
  ['WEEKLY;BYDAY=MO,TH', '01-12', '01-13', 'WEEKLY;BYDAY=TU,TH', ['01-06', '01-08', '01-13']],
  ['WEEKLY;INTERVAL=2;BYDAY=MO,TH', '01-08', '01-06', 'WEEKLY;INTERVAL=2;BYDAY=MO,TU', ['01-05', '01-06']],
  ['WEEKLY;BYDAY=MO,TH', '01-12', '01-15', 'WEEKLY;BYDAY=MO,TH', ['01-05', '01-08', '01-12']],
  ['WEEKLY;BYDAY=MO', '01-19', '01-21', 'WEEKLY;BYDAY=WE', ['01-07', '01-14']],
  // Sunday has to belong to the week that begins on the Monday before it. Otherwise it would fall into a skipped week.
  [
    'WEEKLY;INTERVAL=2;BYDAY=MO,SA',
    '01-10',
    '01-11',
    'WEEKLY;INTERVAL=2;BYDAY=SU,MO;WKST=MO',
    ['01-05', '01-11', '01-19', '01-25'],
  ],
  // The series was made on a day that is not one of its weekdays.
  ['WEEKLY;BYDAY=TH', '01-15', '01-16', 'WEEKLY;BYDAY=FR', ['01-09', '01-16']],
  ['MONTHLY', '02-05', '02-07', 'MONTHLY', ['01-07', '02-07']],
  ['MONTHLY;BYMONTHDAY=5', '02-05', '02-07', 'MONTHLY;BYMONTHDAY=7', ['01-07', '02-07']],
  ['MONTHLY;BYDAY=-1MO', '05-25', '05-26', 'MONTHLY;BYDAY=-1TU', ['01-27', '02-24']],
  // The first Thursday of January lies before its first Monday, that of February after it.
  ['MONTHLY;BYDAY=1MO', '02-02', '02-05', 'MONTHLY;BYDAY=1TH', ['01-01', '02-05', '03-05']],
  ['MONTHLY;BYDAY=-1MO', '05-25', '05-23', 'MONTHLY;BYDAY=4SA', ['01-24', '02-28']],
  ['MONTHLY;BYDAY=1MO', '02-02', '01-31', 'MONTHLY;BYDAY=-1SA', ['12-27', '01-31', '02-28']],
])('%s moved from %s to %s becomes %s', (before, from, to, after, days) => {
  const start = before.includes('-1MO') ? '2026-01-26' : '2026-01-05';
  const lines = [`RRULE:FREQ=${before}`, 'EXDATE:20270309'];
  const moved = moveSeries(lines, start, `2026-${from}`, `2026-${to}`);
  expect(moved.lines).toEqual([`RRULE:FREQ=${after}`, 'EXDATE:20270309']);
  const falls = expandRecurrence(moved.lines, moved.firstDay, '2026-12-31').map((day) => day.slice(5));
  expect(falls.slice(0, days.length)).toEqual(days);
});

test.each([
  ['a rule that is not known here', 'MONTHLY;BYDAY=MO', '01-12', '01-13'],
  ['weekdays that lie too far apart for one rule', 'WEEKLY;INTERVAL=3;BYDAY=MO,TU', '01-06', '01-15'],
])('a series stays where it is, and says so: %s', (_, rule, from, to) => {
  const move = () => moveSeries([`RRULE:FREQ=${rule}`], '2026-01-05', `2026-${from}`, `2026-${to}`);
  expect(move).toThrow('Move this one alone');
});

test.each([
  ['DAILY;UNTIL=20260109', '01-05', '01-07', ['01-07', '01-08', '01-09', '01-10', '01-11']],
  ['DAILY;UNTIL=20260107T235959Z', '01-05', '01-04', ['01-04', '01-05', '01-06']],
  ['WEEKLY;BYDAY=MO;UNTIL=20260119', '01-12', '01-15', ['01-08', '01-15', '01-22']],
  // The Monday events move to Friday, and so past the last Thursday.
  ['WEEKLY;BYDAY=MO,TH;UNTIL=20260115', '01-05', '01-09', ['01-08', '01-09', '01-15', '01-16']],
  // The first Thursday of April lies before its first Monday, that of February after it.
  ['MONTHLY;BYDAY=1MO;UNTIL=20260302', '02-02', '02-05', ['01-01', '02-05', '03-05']],
])('%s moved from %s to %s ends with the same event', (before, from, to, days) => {
  const { lines, firstDay } = moveSeries(
    [`RRULE:FREQ=${before}`],
    '2026-01-05',
    `2026-${from}`,
    `2026-${to}`,
  );
  expect(expandRecurrence(lines, firstDay, '2026-12-31').map((day) => day.slice(5))).toEqual(days);
});
