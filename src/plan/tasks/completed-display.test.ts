/*
 * Checks which tasks stay in sight under each stored override, and that done tasks sort behind the
 * rest. The table test sets the clock before anything else, because the display is asked for
 * without a day and then takes today from that clock.
 */
import { expect, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { makePlan, makeTask } from '#kit/plans.ts';
import {
  type CompletedOverride,
  completedDisplayFor,
  doneLast,
  isShownWithDone,
} from './completed-display.ts';

test.each<[CompletedOverride | undefined, string]>([
  [undefined, 'open yesterday today'],
  [{ done: 'other', doneKeep: 'always' }, 'open yesterday today'],
  [{ done: 'hide' }, 'open'],
  [{ done: 'until-close' }, 'open today'],
  [{ done: 'show' }, 'open yesterday today'],
  [{ done: 'show', doneKeep: 'always' }, 'open before yesterday today unknown'],
])('the done tasks that are shown with the override %j', (override, expected) => {
  // A Tuesday; in New York the day begins at 04:00 UTC.
  setClock('2026-03-10T20:00:00Z', 'America/New_York');
  // Keeping for the week differs from the built-in fallback of a day, so the rows that show
  // yesterday's task prove that this setting was read.
  const plan = makePlan({ settings: { completed: { keep: 'week' } } });
  const done = (title: string, doneAt: string | null) => makeTask(title, { status: 'done', doneAt });
  // In New York the three times are 23:30 on Sunday, 23:30 on Monday and 00:30 on Tuesday. By UTC
  // date, "yesterday" would count as today.
  const tasks = [
    makeTask('open'),
    done('before', '2026-03-09T03:30:00Z'),
    done('yesterday', '2026-03-10T03:30:00Z'),
    done('today', '2026-03-10T04:30:00Z'),
    done('unknown', null),
    makeTask('released', { status: 'released' }),
  ];
  const display = completedDisplayFor(plan, override);
  expect(
    tasks
      .filter((task) => isShownWithDone(task, display))
      .map((task) => task.title)
      .join(' '),
  ).toBe(expected);
});

test('done tasks go last, and both groups keep their order', () => {
  const items = ['a done', 'b', 'c done', 'd'].map((title) =>
    makeTask(title, { status: title.includes('done') ? 'done' : 'open' }),
  );
  expect(doneLast(items, (task) => task).map((task) => task.title)).toEqual(['b', 'd', 'a done', 'c done']);
});
