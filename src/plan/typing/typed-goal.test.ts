import { expect, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { makeList, makePlan } from '#kit/plans.ts';
import { readTypedGoal } from './typed-goal.ts';

const plan = makePlan({ lists: [makeList('Home')] });

test('a goal has the day at the end of its name as its target date', () => {
  setClock('2026-12-29T20:00:00Z');
  for (const [name, title, targetDate] of [
    ['Finish the attic by 30 June', 'Finish the attic', '2027-06-30'],
    ['Learn the Passion by 28 March', 'Learn the Passion', '2027-03-28'],
    ['Run 10k #Home  by the end of march', 'Run 10k #Home', '2027-03-31'],
    ['Read a book by Ali Smith by friday', 'Read a book by Ali Smith', '2027-01-01'],
    ['Save 5000 by the end of the year', 'Save 5000', '2026-12-31'],
    ['Get fit by 1 dec 2028', 'Get fit', '2028-12-01'],
  ] as const) {
    expect(readTypedGoal(plan, name), name).toMatchObject({ title, targetDate });
  }
  for (const name of [
    'Learn to play Stand by me',
    'Read a book by Ali Smith friday',
    'Be up by 6 every day',
    'Be home by 6pm',
    'Run a marathon in october',
    'by friday',
  ]) {
    expect(readTypedGoal(plan, name), name).toBeNull();
  }
  expect(readTypedGoal(plan, 'Finish the attic by 30 June', ['30 June'])).toBeNull();
  const keeping = makePlan({ settings: { smartAdd: { keepDateWords: true } } });
  expect(readTypedGoal(keeping, 'Swim by 30 June')).toMatchObject({ title: 'Swim by 30 June' });
});
