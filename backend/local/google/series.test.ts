/*
 * Checks that a rule which hardly ever fits a day is refused when a series is checked, and that a
 * series already stored with one still ends instead of searching on.
 */
import { expect, test } from 'vitest';
import type { KeptCalendar, KeptEvent } from './content.ts';
import { checkRecurrence, occurrencesOf } from './series.ts';

const start = { date: '2026-02-02' };
/**
 * February has no 30th, so after the start itself no further turn is found.
 */
const none = 'FREQ=DAILY;BYMONTH=2;BYMONTHDAY=30';

test.each([
  [none, false],
  ['FREQ=SECONDLY;BYMONTH=2;BYMONTHDAY=30', false],
  ['FREQ=DAILY;INTERVAL=1000000000;BYMONTH=3', false],
  ['FREQ=DAILY;BYMONTH=2;BYMONTHDAY=29', true],
  ['FREQ=DAILY;COUNT=1', true],
  ['FREQ=YEARLY;INTERVAL=4', true],
])('whether a series can repeat by %s: %s', (rule, isGood) => {
  const check = () => checkRecurrence([`RRULE:${rule}`], start);
  if (isGood) check();
  else expect(check).toThrow('Refused');
});

test('a series that was stored with a rule that no day fits has only its first day', () => {
  const event: KeptEvent = {
    ...{ id: 'a', status: 'confirmed', created: '', updated: '', sequence: 0 },
    ...{ start, end: { date: '2026-02-03' }, recurrence: [`RRULE:${none}`] },
  };
  const calendar: KeptCalendar = {
    ...{ id: 'c', summary: '', accessRole: 'owner', timeZone: 'UTC', defaultReminders: [], occurrences: {} },
    events: { a: event },
  };
  // The search may go on to 2030, yet only the start comes back. Its id is the series' id, an
  // underscore and the day.
  const found = occurrencesOf(calendar, event, Date.parse('2030-01-01'));
  expect(found.map(({ id }) => id)).toEqual(['a_20260202']);
});
