import { join } from 'node:path';
import ICAL from 'ical.js';
import { expect, test, vi } from 'vitest';
import { Apart, TookTooLongError } from '../apart.ts';
import { readPublishedCalendar } from './published-calendar.ts';

const calendarOf = (...lines: string[]) =>
  ['BEGIN:VCALENDAR', 'VERSION:2.0', ...lines, 'END:VCALENDAR'].join('\r\n');
const event = (...lines: string[]) => ['BEGIN:VEVENT', ...lines, 'END:VEVENT'];
const march = { from: '2026-03-01', to: '2026-03-31', zone: 'Europe/Berlin' };

/** The start and title of each event, as "<start> <title>". */
function read(calendar: string, asked = march): string[] {
  return readPublishedCalendar(calendar, asked)
    .map(({ start, summary }) => `${start?.date ?? start?.dateTime?.slice(0, 16)} ${summary}`)
    .sort();
}

test('a series is read day by day, with the days that were changed, cancelled or moved here from elsewhere', () => {
  // The calendar does not describe the zone, and its clocks change on 29 March.
  const zone = 'TZID=Europe/Berlin';
  const series = calendarOf(
    ...event(
      'UID:a',
      'SUMMARY:Swim',
      `DTSTART;${zone}:20250105T090000`,
      'DURATION:PT1H',
      'RRULE:FREQ=WEEKLY;UNTIL=20260405T070000Z',
      `EXDATE;${zone}:20260308T090000`,
    ),
    ...event('UID:a', 'SUMMARY:Race', 'RECURRENCE-ID:20260315T080000Z', 'DTSTART:20260316T080000Z'),
    ...event('UID:a', 'SUMMARY:Gala', `RECURRENCE-ID;${zone}:20260503T090000`, 'DTSTART:20260320T080000Z'),
    ...event(
      'UID:a',
      'STATUS:CANCELLED',
      `RECURRENCE-ID;${zone}:20260322T090000`,
      `DTSTART;${zone}:20260322T090000`,
    ),
  );
  expect(read(series, { ...march, to: '2026-04-30' })).toEqual([
    '2026-03-01T08:00 Swim',
    '2026-03-16T08:00 Race',
    '2026-03-20T08:00 Gala',
    '2026-03-29T07:00 Swim',
    '2026-04-05T07:00 Swim',
  ]);
});

test.each([
  ['that is listed day by day', ['DTSTART:20260301T080000Z', 'RDATE:20260303T080000Z,20260305T080000Z']],
  [
    'that lists its first day, too',
    [
      'DTSTART;TZID=Europe/Berlin:20260301T090000',
      'RDATE:20260301T080000Z,20260303T080000Z',
      'RDATE:20260305T080000Z',
    ],
  ],
  [
    'that is listed with the end of each day',
    [
      'DTSTART:20260301T080000Z',
      'RDATE;VALUE=PERIOD:20260303T080000Z/PT1H,20260305T080000Z/20260305T090000Z',
    ],
  ],
  [
    'that ends on a day without a time',
    ['DTSTART:20260301T080000Z', 'RRULE:FREQ=DAILY;INTERVAL=2;UNTIL=20260305'],
  ],
  [
    'in a zone that ends on a day',
    ['DTSTART;TZID=America/New_York:20260301T030000', 'RRULE:FREQ=DAILY;INTERVAL=2;UNTIL=20260305'],
  ],
])('a series %s has its first and its last day', (_, lines) => {
  const calendar = calendarOf(...event('UID:a', 'SUMMARY:Swim', ...lines));
  expect(read(calendar)).toEqual(['01', '03', '05'].map((day) => `2026-03-${day}T08:00 Swim`));
  const withoutFirst = calendarOf(...event('UID:a', 'SUMMARY:Swim', ...lines, 'EXDATE:20260301T080000Z'));
  expect(read(withoutFirst)).toHaveLength(2);
});

test('each day that a series lists with an end of its own ends then', () => {
  const calendar = calendarOf(
    ...event(
      'UID:a',
      'DTSTART;TZID=Europe/Berlin:20260301T090000',
      'DURATION:PT1H',
      'RDATE;TZID=Europe/Berlin;VALUE=PERIOD:20260225T090000/P5D,20260303T090000/PT2H',
      'RDATE;VALUE=PERIOD:20260305T080000Z/20260305T083000Z',
    ),
  );
  const ends = readPublishedCalendar(calendar, march).map(({ end }) => end?.dateTime?.slice(5, 16));
  expect(ends).toEqual(['03-02T08:00', '03-01T09:00', '03-03T10:00', '03-05T08:30']);
});

test('days and times without a zone are in the zone of whoever asks', () => {
  const calendar = calendarOf(
    ...event('UID:fair', 'SUMMARY:Fair', 'DTSTART;VALUE=DATE:20260227', 'DTEND;VALUE=DATE:20260302'),
    ...event('UID:over', 'SUMMARY:Over', 'DTSTART;VALUE=DATE:20260227', 'DTEND;VALUE=DATE:20260301'),
    ...event('UID:late', 'SUMMARY:Late', 'DTSTART:20260331T233000', 'DTEND:20260401T003000'),
    ...event('UID:next', 'SUMMARY:Next', 'DTSTART:20260401T000000'),
  );
  expect(read(calendar)).toEqual(['2026-02-27 Fair', '2026-03-31T21:30 Late']);
  expect(read(calendar, { ...march, zone: 'Asia/Tokyo' })).toContain('2026-03-31T14:30 Late');
});

test('zones are used as the calendar describes them, and a mistake hides only its own event', () => {
  const change = (kind: string, from: string, to: string, month: number) => [
    `BEGIN:${kind}`,
    'DTSTART:16010101T020000',
    `TZOFFSETFROM:${from}`,
    `TZOFFSETTO:${to}`,
    `RRULE:FREQ=YEARLY;BYDAY=-1SU;BYMONTH=${month}`,
    `END:${kind}`,
  ];
  const calendar = calendarOf(
    ...event('UID:a', 'SUMMARY:Tea', 'DTSTART;TZID=Office time:20260330T080000'),
    ...event('UID:b', 'SUMMARY:Day', 'DESCRIPTION:First line', 'and a second one', 'DTSTART:20260304'),
    ...event('UID:c', 'SUMMARY:Broken', 'DTSTART:tomorrow'),
    ...event('UID:d', 'SUMMARY:Broken', 'DTSTART:20260304T080000Z', 'RRULE:FREQ=SOMETIMES'),
    'BEGIN:VTIMEZONE',
    'TZID:Office time',
    ...change('DAYLIGHT', '+0100', '+0200', 3),
    ...change('STANDARD', '+0200', '+0100', 10),
    'END:VTIMEZONE',
  );
  expect(read(calendar, { ...march, zone: 'Asia/Tokyo' })).toEqual([
    '2026-03-04 Day',
    '2026-03-30T06:00 Tea',
  ]);
});

test('events that share an id by mistake are all kept', () => {
  const same = ['3', '4'].flatMap((day) => event('UID:x', `SUMMARY:${day}`, `DTSTART:2026030${day}T080000Z`));
  const ids = readPublishedCalendar(calendarOf(...same), march).map(({ id }) => id);
  expect(new Set(ids).size).toBe(2);
});

test('reading is given up when a calendar would take forever, and others are read meanwhile', async () => {
  const file = join(import.meta.dirname, 'published-calendar.ts');
  const [hasty, patient] = [300, 60_000].map(
    (longestMs) => new Apart<typeof import('./published-calendar.ts')>(file, longestMs),
  );
  const series = (rule: string) =>
    calendarOf(...event('UID:x', 'SUMMARY:Tick', 'DTSTART:20260301T000000Z', `RRULE:FREQ=DAILY${rule}`));
  const endless = hasty?.run('readPublishedCalendar', series(';BYMONTH=2;BYMONTHDAY=30'), march);
  const usual = patient?.run('readPublishedCalendar', series(''), march);
  await expect(endless).rejects.toThrow(TookTooLongError);
  expect(await usual).toHaveLength(31);
  const long = patient?.run('readPublishedCalendar', series(''), { ...march, to: '2099-01-01' });
  await expect(long).rejects.toMatchObject({ status: 502, body: { error: 'That calendar is too large.' } });
});

test('no event of a calendar is compared with all others', () => {
  const looks = vi.spyOn(ICAL.Component.prototype, 'hasProperty');
  const looksAt = (count: number) => {
    looks.mockClear();
    read(calendarOf(...Array(count).fill(event('UID:x', 'DTSTART:20190301T080000Z')).flat()));
    return looks.mock.calls.length;
  };
  expect(looksAt(100) / looksAt(10)).toBeLessThan(20);
  looks.mockRestore();
});

test('of very long texts, only the beginning is read', () => {
  const long = 'word '.repeat(300_000);
  const texts = ['SUMMARY', 'LOCATION', 'DESCRIPTION'].map((name) => `${name}:${long}`);
  const [found] = readPublishedCalendar(
    calendarOf(...event('UID:x', 'DTSTART:20260304T080000Z', ...texts)),
    march,
  );
  const { summary, location, description } = found ?? {};
  expect([summary, location, description].map((text) => text?.length)).toEqual([1_000, 1_000, 10_000]);
});

test('a calendar that repeats a long text on each day of a series is too large', () => {
  const series = [
    'UID:x',
    `URL:https://example.org/${'x'.repeat(1_000_000)}`,
    'DTSTART:20260301T080000Z',
    'RRULE:FREQ=DAILY',
  ];
  const refusal = { body: { error: 'That calendar is too large.' } };
  expect(() => readPublishedCalendar(calendarOf(...event(...series)), march)).toThrow(
    expect.objectContaining(refusal),
  );
});
