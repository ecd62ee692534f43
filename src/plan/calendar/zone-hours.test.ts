import { expect, test } from 'vitest';
import { groupZoneWindows, windowsOfHours } from './zone-hours.ts';

const window = (id: string, day: number, start = '09:00', end = '17:00') => ({ id, day, start, end });
const ids = () => {
  let count = 0;
  return () => `new${++count}`;
};

test('windows are grouped by their hours, and can be made from the groups again', () => {
  const before = [
    window('sun', 0, '22:00', '06:00'),
    window('sat', 6, '10:00', '12:00'),
    ...[1, 2, 3, 4, 5].map((day) => window(`d${day}`, day)),
  ];
  const groups = groupZoneWindows(before);
  expect(groups).toEqual([
    { days: [1, 2, 3, 4, 5], start: '09:00', end: '17:00' },
    { days: [6], start: '10:00', end: '12:00' },
    { days: [0], start: '22:00', end: '06:00' },
  ]);
  expect(windowsOfHours(groups, before, ids()).map(({ id }) => id)).toEqual([
    'd1',
    'd2',
    'd3',
    'd4',
    'd5',
    'sat',
    'sun',
  ]);
});

test('a window keeps its id when its hours change, and hours that are no time are dropped', () => {
  const before = [window('early', 1, '07:00', '08:00'), window('late', 1, '18:00', '19:00')];
  const hours = (start: string, end: string, ...days: number[]) => ({ days, start, end });
  const groups = [
    hours('12:00', '13:00', 1, 2),
    hours('07:00', '08:00', 1),
    hours('09:00', '09:00', 3),
    hours('12:00', '13:00', 1),
    hours('', '13:00', 4),
  ];
  expect(windowsOfHours(groups, before, ids())).toEqual([
    window('early', 1, '07:00', '08:00'),
    window('late', 1, '12:00', '13:00'),
    window('new1', 2, '12:00', '13:00'),
  ]);
});
