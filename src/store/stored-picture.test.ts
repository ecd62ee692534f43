import { afterEach, expect, test, vi } from 'vitest';
import { makeNote, makePlan, makeTask } from '#kit/plans.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { changesBetween } from './changes-between.ts';
import { planText, takePicture } from './plan-picture.ts';
import { pictureOfStored } from './stored-picture.ts';

afterEach(() => vi.useRealTimers());

const many = Array.from({ length: 3_000 }, (_, index) => makeTask(`Task ${index}`));
const text = JSON.stringify(makePlan({ tasks: many, notes: [makeNote('Ideas')] }));

test.each([
  ['at once', 0],
  ['while it is written down', 2_000],
  ['once it is written down', 10_000],
])('a plan that was just read is known as it was stored when it changes %s', (_, afterMs) => {
  vi.useFakeTimers();
  const plan: PlanDocument = JSON.parse(text);
  const picture = pictureOfStored(plan, text);
  vi.advanceTimersByTime(afterMs);
  const [first, last] = [plan.tasks[0], plan.tasks.at(-1)];
  if (first && last) first.title = last.title = 'Changed';
  expect(changesBetween(picture, takePicture(plan, picture))).toMatchObject({
    tasks: {
      records: [{ was: { title: 'Task 0' } }, { was: { title: 'Task 2999' }, is: { title: 'Changed' } }],
    },
  });
  expect(planText(picture)).toBe(text);
});
