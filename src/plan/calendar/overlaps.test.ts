import { expect, test } from 'vitest';
import { minutesOf } from '#foundation/dates.ts';
import { layoutOverlaps } from './overlaps.ts';

/** Places spans that are written as "09:00-10:00"; a star in front marks a span that leads. */
const place = (...times: string[]) =>
  layoutOverlaps(
    times.map((time) => {
      const [from = '', to = ''] = time.replace('*', '').split('-');
      return { from: minutesOf(from), to: minutesOf(to), lead: time.startsWith('*') };
    }),
  ).map(({ col, of, span }) => `${col}/${of}+${span}`);

test.each([
  ['one alone has the whole width', ['*09:00-10:00', '*10:00-11:00'], ['0/1+1', '0/1+1']],
  [
    'a later one stands under the first',
    ['*09:00-10:00', '*09:30-11:00', '10:00-10:30'],
    ['0/2+1', '1/2+1', '0/2+1'],
  ],
  ['what leads comes first', ['08:45-09:15', '*09:00-10:00'], ['1/2+1', '0/2+1']],
  [
    'free columns at the right are taken',
    ['*09:00-10:00', '*09:00-09:30', '*09:00-09:30', '*09:30-10:00'],
    ['0/3+1', '1/3+1', '2/3+1', '1/3+2'],
  ],
  ['what takes no time still stands beside another', ['*09:00-09:00', '*09:00-10:00'], ['1/2+1', '0/2+1']],
])('%s', (_, times, expected) => {
  expect(place(...times)).toEqual(expected);
});
