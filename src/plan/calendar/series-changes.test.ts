import { expect, onTestFinished, test } from 'vitest';

import { addDays, setClockPrefs } from '#foundation/dates.ts';
import { changeSeries } from './series-changes.ts';

const on = (day: string) => ({ start: { date: day }, end: { date: addDays(day, 1) } });

test('earlier events stay, and none is doubled, when an event and the following ones move before them', () => {
  const event = { ...on('2026-01-05'), recurrence: ['RRULE:FREQ=WEEKLY;BYDAY=MO,TH'] };
  const occurrence = { ...on('2026-01-15'), originalStartTime: { date: '2026-01-15' } };
  const changes = on('2026-01-06');
  const changed = changeSeries({ event, exceptions: [] }, { occurrence, scope: 'following', changes });
  expect(changed).toMatchObject({
    ended: ['RRULE:FREQ=WEEKLY;BYDAY=MO,TH;UNTIL=20260114'],
    event: { ...changes, recurrence: ['RRULE:FREQ=WEEKLY;BYDAY=MO,TU'] },
    // On this Monday, there is still the event of the old series.
    exceptions: [{ day: '2026-01-12', changes: undefined }],
  });
  expect(['2026-01-12', '2026-01-15', '2026-01-19', '2026-01-22'].map(changed.dayAfter)).toEqual([
    undefined,
    '2026-01-06',
    '2026-01-19',
    '2026-01-13',
  ]);
});

test.each([
  ['all', '2026-03-05', [{ day: '2026-03-12', changes: on('2026-03-13') }]],
  ['following', '2026-03-13', []],
] as const)(
  'a weekday that is added at an event that was moved there costs no event (%s)',
  (scope, firstDay, exceptions) => {
    const event = { ...on('2026-03-05'), recurrence: ['RRULE:FREQ=WEEKLY;BYDAY=TH'] };
    const occurrence = { ...on('2026-03-13'), originalStartTime: { date: '2026-03-12' } };
    const series = { event, exceptions: [{ day: '2026-03-12', changes: on('2026-03-13') }] };
    const rule = ['RRULE:FREQ=WEEKLY;BYDAY=TH,FR'];
    const changed = changeSeries(series, { occurrence, scope, changes: {}, rule });
    expect(changed).toMatchObject({ event: { ...on(firstDay), recurrence: rule }, exceptions });
  },
);

test('a monthly series isn’t moved to a day that a month doesn’t have in which an event was changed by itself', () => {
  const event = { ...on('2026-01-27'), recurrence: ['RRULE:FREQ=MONTHLY;BYMONTHDAY=27'] };
  const occurrence = { ...on('2026-03-27'), originalStartTime: { date: '2026-03-27' } };
  const exceptions = [{ day: '2026-02-27', changes: { description: 'Duet' } }];
  const move = (day: string) =>
    changeSeries({ event, exceptions }, { occurrence, scope: 'all', changes: on(day) });
  expect(() => move('2026-03-30')).toThrow('Move this one alone');
  expect(move('2026-03-28').exceptions).toMatchObject([{ day: '2026-02-28' }]);
});

test('events of a series from another time zone stay on their weekdays when their new hour is on the next day there', () => {
  onTestFinished(() => setClockPrefs());
  setClockPrefs('America/New_York');
  const at = (clock: string, timeZone: string) => ({ dateTime: `2026-03-02T${clock}`, timeZone });
  const [start, end] = [at('17:00:00Z', 'Europe/Berlin'), at('18:00:00Z', 'Europe/Berlin')];
  const event = { start, end, recurrence: ['RRULE:FREQ=WEEKLY;BYDAY=MO,WE,FR'] };
  const occurrence = { start, end, originalStartTime: start };
  const changes = { start: at('18:30:00', 'America/New_York'), end: at('19:30:00', 'America/New_York') };
  const changed = changeSeries({ event, exceptions: [] }, { occurrence, scope: 'all', changes });
  expect(changed.event).toMatchObject({ ...changes, recurrence: event.recurrence });
});

test.each(['MONTHLY;BYMONTHDAY=1,15', 'MONTHLY;BYSETPOS=-1;BYDAY=MO,TU,WE,TH,FR', 'DAILY;BYDAY=MO,TU'])(
  'a series by a rule that only other calendars know doesn’t go to the plan’s own: %s',
  (rule) => {
    const event = { ...on('2026-06-01'), recurrence: [`RRULE:FREQ=${rule};COUNT=9`] };
    const move = (rule?: string[]) =>
      changeSeries(
        { event, exceptions: [] },
        { occurrence: event, scope: 'all', changes: {}, rule, goesTo: 'own' },
      );
    expect(move).toThrow('can’t go along there.');
    expect(move(['RRULE:FREQ=DAILY']).event).toMatchObject({ recurrence: ['RRULE:FREQ=DAILY'] });
  },
);

test.each(['MONTHLY;BYDAY=1MO,3MO', 'YEARLY;BYMONTHDAY=1;BYMONTH=6'])(
  'a series that the editor can’t show goes to the plan’s own calendar if that has the same days: %s',
  (rule) => {
    const event = { ...on('2026-06-01'), recurrence: [`RRULE:FREQ=${rule};COUNT=9`] };
    const change = { occurrence: event, scope: 'all', changes: {}, goesTo: 'own' } as const;
    expect(changeSeries({ event, exceptions: [] }, change).event).toMatchObject(event);
  },
);

test('a series that the plan’s own calendar can’t keep is refused, without advice to move one event that isn’t offered there', () => {
  onTestFinished(() => setClockPrefs());
  setClockPrefs('Europe/Berlin');
  const at = (clock: string) => ({ dateTime: `2027-03-01T${clock}:00+08:00`, timeZone: 'Asia/Singapore' });
  const times = { start: at('06:00'), end: at('07:00') };
  const event = { ...times, recurrence: ['RRULE:FREQ=MONTHLY;BYDAY=1MO'] };
  const occurrence = { ...times, originalStartTime: times.start };
  const move = () =>
    changeSeries({ event, exceptions: [] }, { occurrence, scope: 'all', changes: {}, goesTo: 'own' });
  expect(move).toThrow(/^The other events of this series can’t go along there\.$/);
});
