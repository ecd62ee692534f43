/*
 * Checks how `dayShortlist` picks tasks from a day's tasks by context, `shortlisted` flag and
 * status, using five titles whose order is fixed by their position.
 */
import { expect, test } from 'vitest';
import { makePlan, makeTask } from '#kit/plans.ts';
import type { Task } from '#plan/document/task-types.ts';
import { dayShortlist } from './day-shortlist.ts';

const [friday, saturday] = ['2026-03-06', '2026-03-07'];

const titles = (day: string, changes: Readonly<Record<string, Partial<Task>>> = {}) => {
  const titled = ['Report', 'Call', 'Swim', 'Read', 'Sweep'];
  const tasks = titled.map((title, order) =>
    makeTask(title, {
      order,
      scheduledFor: day,
      context: title === 'Report' ? 'work' : title === 'Swim' ? 'personal' : 'anytime',
      ...changes[title],
    }),
  );
  return dayShortlist(makePlan({ tasks }), day).map(({ title }) => title);
};

test('the short list of a day is what was put on it, else its first tasks that suit the day', () => {
  // Swim is personal, so it is skipped on a work day and Read takes the third place.
  expect(titles(friday)).toEqual(['Report', 'Call', 'Read']);
  expect(titles(saturday)).toEqual(['Call', 'Swim', 'Read']);
  expect(titles(friday, { Sweep: { shortlisted: true } })).toEqual(['Sweep']);
  // A done Call keeps its place, but a released Report drops out, so Sweep moves up to third.
  expect(titles(friday, { Call: { status: 'done' }, Report: { status: 'released' } })).toEqual([
    'Call',
    'Read',
    'Sweep',
  ]);
});
