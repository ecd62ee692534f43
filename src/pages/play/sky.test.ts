/*
 * Checks the blending of the sky's colours and the path of the sun and moon.
 */
import { expect, test } from 'vitest';
import { skyColours, skyLight } from './sky.ts';

test('The sky has the colours of each phase at its hours, and blends them in between', () => {
  expect([5, 9, 23.9].map((hours) => skyColours('light', hours))).toEqual([
    ['rgb(230,235,244)', 'rgb(240,243,249)'],
    ['rgb(238,244,253)', 'rgb(250,246,244)'],
    ['rgb(230,235,244)', 'rgb(240,243,249)'],
  ]);
  // Half past five is halfway between noon's colours at 16 and dusk's at 19: red goes from 16 to
  // 11, and 13.5 rounds to 14.
  expect(skyColours('dark', 17.5)[0]).toBe('rgb(14,24,48)');
});

test('The sun has a warmer colour when it is low, and at night the moon crosses the sky', () => {
  const [atFive, afterFive, atEight, atOne] = [17, 17 + 1 / 60, 20, 1].map(skyLight);
  expect([atFive?.colour, afterFive?.colour]).toEqual(['#fff0c4', '#ffc98f']);
  expect(atEight).toMatchObject({ isDay: false, x: 0.08, y: 0.62 });
  expect(atOne?.x).toBeCloseTo(0.5);
  expect(atOne?.y).toBeCloseTo(0.12);
});
