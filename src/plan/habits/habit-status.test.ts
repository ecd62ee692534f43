/*
 * Checks the short texts a person reads about a habit: its status, the nudge for one that is hard
 * to keep, and the success ratio around pauses. The cases that need a plan set the clock first,
 * build one habit with its marks through planWith, and hand both to the function under test. Calls
 * that pass no day depend on that clock, so setClock has to come before them.
 */
import { expect, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { makeHabit, makePlan } from '#kit/plans.ts';
import type { Habit, HabitEntry, HabitRecurrence } from '#plan/document/habit-types.ts';
import { habitNudge } from './habit-nudge.ts';
import { endOfPause, pauseForever, pauseFrom, pauseUntil } from './habit-pause.ts';
import { habitSuccessRatio, successText } from './habit-progress.ts';
import { habitStatusText } from './habit-status.ts';

// A Wednesday; its week began on the 2nd.
const today = '2026-03-04';

/**
 * Builds a plan that holds just this habit, with one entry for each mark. An entry gets a count
 * only if its mark gives one, zero included.
 */
function planWith(
  fields: Partial<Habit>,
  marks: [day: string, state: HabitEntry['state'], count?: number][],
) {
  // The given fields come last, so a test can replace the early start day.
  const habit = makeHabit('Run', { createdAt: '2026-01-01', ...fields });
  const habitEntries = marks.map(([date, state, count]) => ({
    habitId: habit.id,
    date,
    state,
    ...(count !== undefined && { count }),
  }));
  return { habit, plan: makePlan({ habits: [habit], habitEntries }) };
}

// The mark of 28 February falls in the week before, which leaves 1 of 3. A single entry with a
// count of 3 overruns a limit of 2, and yesterday's slip doesn't change how today reads. The
// streak of two stands although today is still open.
test.each<[string, Habit['recurrence'], Parameters<typeof planWith>[1]]>([
  [
    '1 of 3 this week',
    { kind: 'quota', times: 3, per: 'week' },
    [
      ['2026-03-02', 'done'],
      ['2026-02-28', 'done'],
    ],
  ],
  [
    '2 of 8 this month',
    { kind: 'quota', times: 8, per: 'month' },
    [
      ['2026-03-02', 'done'],
      ['2026-03-04', 'done'],
    ],
  ],
  ['3 of 2 used this week', { kind: 'limit', atMost: 2, per: 'week' }, [['2026-03-03', 'slipped', 3]]],
  ['held today', { kind: 'limit', atMost: 0, per: 'day' }, [['2026-03-03', 'slipped', 1]]],
  ['slipped today', { kind: 'limit', atMost: 0, per: 'day' }, [[today, 'slipped', 1]]],
  ['every day', undefined, []],
  [
    'every day · 2-day streak',
    { kind: 'fixed', days: [0, 1, 2, 3, 4, 5, 6] },
    [
      ['2026-03-02', 'done'],
      ['2026-03-03', 'done'],
    ],
  ],
  ['every 3 days after each time', { kind: 'after', everyDays: 3 }, [[today, 'done']]],
])('the status of a habit reads "%s"', (says, recurrence, marks) => {
  setClock(`${today}T12:00:00Z`);
  const { plan, habit } = planWith({ ...(recurrence && { recurrence }) }, marks);
  expect(habitStatusText(plan, habit, today)).toBe(says);
});

test('a habit that is hard to keep gets a nudge, unless it is new, paused or no longer tracked', () => {
  setClock(`${today}T12:00:00Z`);
  // The miss on 2 March stands alone between these two, so the text about two misses in a row
  // gives way to the ratio over 28 days.
  const rarely = [
    ['2026-03-03', 'done'],
    ['2026-03-01', 'done'],
  ] as const;
  const says = (fields: Partial<Habit>, marks: Parameters<typeof planWith>[1] = []) => {
    const { plan, habit } = planWith(fields, marks);
    return habitNudge(plan, habit, today);
  };
  expect(says({})).toBe('Missed yesterday and the day before');
  expect(
    says(
      {},
      rarely.map((mark) => [...mark]),
    ),
  ).toBe('Done 2 of 28 times in the last four weeks');
  expect(says({ status: 'graduated' })).toBeNull();
  expect(says({ pausedFrom: today, pausedUntil: pauseUntil('week', today) })).toBeNull();
  // A habit that began today has no earlier day to miss.
  expect(says({ createdAt: today })).toBeNull();
});

// The first day counts: a week from 4 March ends on the 10th, not the 11th. A pause until the
// habit is resumed gets a far-off day rather than null.
test.each([
  ['week', '2026-03-10'],
  ['twoweeks', '2026-03-17'],
  ['resume', '9999-12-31'],
])('a pause for "%s" ends on %s', (choice, end) => expect(pauseUntil(choice, today)).toBe(end));

test('the days of a pause don’t count as missed once the habit is resumed', () => {
  setClock(`${today}T12:00:00Z`);
  const paused = { pausedFrom: '2026-02-15', pausedUntil: pauseForever };
  const { plan, habit } = planWith({ createdAt: '2026-02-14', ...endOfPause(paused) }, [
    ['2026-02-14', 'done'],
    [today, 'done'],
  ]);
  // Only the first day and today lie outside the pause, and both are done.
  expect(habitSuccessRatio(plan, habit)).toMatchObject({ hit: 2, of: 2 });
  // Ending a pause on the day it began leaves nothing of it, so both fields are cleared.
  expect(endOfPause({ pausedFrom: today })).toEqual({ pausedFrom: null, pausedUntil: null });

  // Who pauses it again at once has had one long pause.
  const again = pauseFrom(endOfPause(paused), 'week');
  // The start of the first pause is kept, while the new week is counted from today.
  expect(again).toEqual({ pausedFrom: '2026-02-15', pausedUntil: '2026-03-10' });
});

// With weekdays, the pause leaves 5, 6 and 9 February and 2, 3 and 4 March. Three of these six are
// done, today among them: 3/6.
test.each<[string, HabitRecurrence, done: string[], kept: string | null]>([
  ['weekdays', { kind: 'fixed', days: [1, 2, 3, 4, 5] }, ['2026-02-05', '2026-03-03'], '3/6 days'],
  ['times a week', { kind: 'quota', times: 1, per: 'week' }, ['2026-02-17'], '1/2 weeks'],
  ['times a month', { kind: 'quota', times: 4, per: 'month' }, [], null],
  ['every few days', { kind: 'after', everyDays: 3 }, ['2026-02-05'], '2/2 times it came round'],
  // A limit is kept as easily during a pause.
  ['a limit', { kind: 'limit', atMost: 1, per: 'week' }, [], '4/4 weeks'],
])('a pause counts against no habit, also when the next one has begun: %s', (_, recurrence, done, kept) => {
  setClock(`${today}T12:00:00Z`);
  const ended = { recurrence, pausedFrom: '2026-02-10', pausedUntil: '2026-03-01' };
  const next = { ...ended, ...pauseFrom(ended, 'week') };
  const marks = recurrence.kind === 'limit' ? [] : [...done, today];
  const successes = [ended, next].map((fields) => {
    const { plan, habit } = planWith(
      fields,
      marks.map((day) => [day, 'done']),
    );
    const success = habitSuccessRatio(plan, habit);
    return success && successText(success);
  });
  // Beginning the next pause must leave the ratio as it was after the first.
  expect(successes).toEqual([kept, kept]);
});

test.each<HabitRecurrence>([
  { kind: 'quota', times: 4, per: 'month' },
  { kind: 'after', everyDays: 10 },
])('a habit that rested for weeks was not missed twice: %o', (recurrence) => {
  // From 31 January to this day is 43 days, over four turns of ten. The pause takes up 25 of them,
  // and the 18 that remain are less than two turns.
  setClock('2026-03-15T12:00:00Z');
  const nudge = (pause: Partial<Habit>) => {
    const { plan, habit } = planWith({ recurrence, ...pause }, [['2026-01-31', 'done']]);
    return habitNudge(plan, habit);
  };
  expect(nudge({})).toMatch(/^Short of|^Last done/);
  expect(nudge({ pausedFrom: '2026-02-01', pausedUntil: '2026-02-25' })).toBeNull();
});
