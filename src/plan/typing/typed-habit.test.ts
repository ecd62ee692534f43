import { expect, test } from 'vitest';
import { makePlan } from '#kit/plans.ts';
import { describeHabitRule } from '#plan/habits/habit-rules.ts';
import { readTypedHabit } from './typed-habit.ts';

const read = (name: string, keep: string[] = [], plan = makePlan()) => {
  const habit = readTypedHabit(plan, name, keep);
  return habit && `${habit.title}: ${describeHabitRule(habit.rule)}`;
};

test.each([
  ['Yoga every tue and thu', 'Yoga: Tue, Thu'],
  ['Gym mon/wed/fri', 'Gym: Mon, Wed, Fri'],
  ['Swim mondays', 'Swim: Mon'],
  ['No sugar on weekdays', 'No sugar: weekdays'],
  ['Stretch 10 min every day', 'Stretch 10 min: every day'],
  ['Run 3 times a week', 'Run: 3× a week, any days'],
  ['Brush teeth twice a day', 'Brush teeth: every day, 2× a day'],
  ['Deep clean every month', 'Deep clean: 1× a month, any days'],
  ['Water plants every 3 days', 'Water plants: every 3 days after each time'],
  ['Yoga every tue at 7pm', 'Yoga at 7pm: Tue'],
  ['Vitamins every morning', 'Vitamins every morning: every day'],
  ['Pay rent on the 1st of every month', null],
  ['Stretch every day until friday', null],
  ['Drink 8 glasses of water', null],
  ['Call mum tomorrow', null],
])('the habit "%s" is %s', (name, habit) => {
  expect(read(name)).toBe(habit);
});

test('a habit’s name is left alone if the person wants that', () => {
  expect(read('Swim mondays', ['mondays'])).toBeNull();
  expect(read('Swim mondays', [], makePlan({ settings: { smartAdd: { dates: false } } }))).toBeNull();
});
