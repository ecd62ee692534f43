import { expect, test } from 'vitest';
import { setDeviceZone } from '#kit/clock.ts';
import { repeatLinesForGoogle, repeatLinesFromGoogle } from './google-repeat-lines.ts';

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

test('a series that ends within a day still does when it was read here', () => {
  setDeviceZone('Europe/Zurich');
  const there = ['RRULE:FREQ=DAILY;UNTIL=20260425T225959Z'];
  const here = repeatLinesFromGoogle(there);
  expect(here).toEqual(['RRULE:FREQ=DAILY;UNTIL=20260426T005959Z']);
  expect(repeatLinesForGoogle(here)).toEqual(there);
});

test('a series of whole days ends with a day everywhere', () => {
  setDeviceZone('Asia/Tokyo');
  const lines = ['RRULE:FREQ=WEEKLY;UNTIL=20260310'];
  expect(repeatLinesForGoogle(lines)).toEqual(lines);
  expect(repeatLinesFromGoogle(lines)).toEqual(lines);
});
