/*
 * Calls firedReminders twice for the same moment, 09:00, with one task moved in between, and
 * checks that changedReminders reports that task alone.
 */
import { expect, test } from 'vitest';
import { makePlan, makeTask } from '#kit/plans.ts';
import { changedReminders, firedReminders } from './fired-reminders.ts';

const day = '2024-05-06';
const remindedAt = (title: string, remindAt: string) => makeTask(title, { scheduledFor: day, remindAt });

test('a reminder that has fired and was moved since is out of date', () => {
  const plan = makePlan({
    tasks: [
      remindedAt('Late', '2024-05-05T23:00'),
      remindedAt('Early', `${day}T08:00`),
      remindedAt('Later', `${day}T18:00`),
    ],
  });
  const before = firedReminders(plan, { day, minutes: 9 * 60 });
  // Yesterday counts up to minute 1440, so 23:00 (1380) is in. Today stops at 540, which leaves
  // out 18:00 (1080).
  expect([...before]).toEqual([
    ['task:t-late', '2024-05-05@1380'],
    ['task:t-early', `${day}@480`],
  ]);
  plan.tasks = plan.tasks.map((task) =>
    task.title === 'Early' ? { ...task, remindAt: '2024-05-07T08:00' } : task,
  );
  const after = firedReminders(plan, { day, minutes: 9 * 60 });
  // Late has the same value in both maps, while the key of Early is gone from the second.
  expect([...changedReminders(before, after)]).toEqual([['task', ['t-early']]]);
  expect(changedReminders(after, after).size).toBe(0);
});
