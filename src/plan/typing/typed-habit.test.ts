import { expect, test } from 'vitest';
import { makePlan } from '#kit/plans.ts';
import { readTypedHabit } from './typed-habit.ts';

test('a habit’s name is left alone if the person wants that', () => {
  expect(readTypedHabit(makePlan(), 'Swim mondays', ['mondays'])).toBeNull();
  expect(readTypedHabit(makePlan(), 'Weekly review', ['weekly'])).toBeNull();
  expect(readTypedHabit(makePlan(), 'Run daily except sunday', ['daily except sunday'])).toBeNull();
  const off = makePlan({ settings: { smartAdd: { dates: false } } });
  expect(readTypedHabit(off, 'Swim mondays')).toBeNull();
});
