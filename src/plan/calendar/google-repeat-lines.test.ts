import { expect, test } from 'vitest';
import { setDeviceZone } from '#kit/clock.ts';
import {
  endsByDay,
  endsByMoment,
  repeatLinesForGoogle,
  repeatLinesFromGoogle,
} from './google-repeat-lines.ts';

test.each([
  ['Asia/Tokyo', 'UNTIL=20260310T145959Z'],
  ['America/New_York', 'UNTIL=20260311T035959Z'],
  ['UTC', 'UNTIL=20260310T235959Z'],
])('in %s a series ends at Google with its last day on this device', (zone, atGoogle) => {
  setDeviceZone(zone);
  const here = ['RRULE:FREQ=DAILY;UNTIL=20260310T235959Z', 'EXDATE;TZID=Asia/Tokyo:20260305T080000'];
  const there = [`RRULE:FREQ=DAILY;${atGoogle}`, 'EXDATE;TZID=Asia/Tokyo:20260305T080000'];
  expect(repeatLinesForGoogle(here)).toEqual(there);
  expect(repeatLinesFromGoogle(there)).toEqual(here);
});

test('the end of a series at a moment stays the same when it is read here and written back', () => {
  setDeviceZone('Europe/Zurich');
  const there = ['RRULE:FREQ=DAILY;UNTIL=20260425T225959Z'];
  const here = repeatLinesFromGoogle(there);
  expect(here).toEqual(['RRULE:FREQ=DAILY;UNTIL=20260426T005959Z']);
  expect(repeatLinesForGoogle(here)).toEqual(there);
});

test('the end of an all-day series is the same day in every time zone', () => {
  setDeviceZone('Asia/Tokyo');
  const lines = ['RRULE:FREQ=WEEKLY;UNTIL=20260310'];
  expect(repeatLinesForGoogle(lines)).toEqual(lines);
  expect(repeatLinesFromGoogle(lines)).toEqual(lines);
});

test.each([
  ['INTERVAL=2;BYDAY=SU,WE', 'INTERVAL=2;BYDAY=SU,WE;WKST=SU', 'INTERVAL=2;BYDAY=SU,WE;WKST=MO'],
  ['INTERVAL=2;WKST=SA;BYDAY=SU,WE', 'INTERVAL=2;WKST=SA;BYDAY=SU,WE', 'INTERVAL=2;WKST=SA;BYDAY=SU,WE'],
  ['BYDAY=SU,WE', 'BYDAY=SU,WE', 'BYDAY=SU,WE'],
])('the weeks of %s begin on Sunday here and on Monday elsewhere', (rule, atGoogle, here) => {
  const lines = (parts: string) => [`RRULE:FREQ=WEEKLY;${parts}`];
  expect(repeatLinesForGoogle(lines(rule))).toEqual(lines(atGoogle));
  expect(repeatLinesFromGoogle(lines(rule))).toEqual(lines(here));
});

test('a series that ends exactly when its last event starts keeps that event when it is changed to end with a day', () => {
  setDeviceZone('Europe/Zurich');
  const event = { start: { dateTime: '2026-03-05T08:00:00+09:00' } };
  const endsWith = (until: string) => endsByDay([`RRULE:FREQ=DAILY;UNTIL=${until}`], event, 'Asia/Tokyo');
  // Midnight in Zurich is eight in the morning in Tokyo.
  expect(endsWith('20260310T000000Z')).toEqual(['RRULE:FREQ=DAILY;UNTIL=20260310']);
  expect(endsWith('20260309T235900Z')).toEqual(['RRULE:FREQ=DAILY;UNTIL=20260309']);
  expect(endsByMoment(endsWith('20260310T000000Z'), 'Asia/Tokyo')).toEqual([
    'RRULE:FREQ=DAILY;UNTIL=20260310T155959Z',
  ]);
});
