/*
 * Pins down how habits are reckoned: the state of a day, counts, wording, day plans, success,
 * streaks, goals of a period and repeated misses. Nearly all cases pair a habit from makeHabit
 * with a plan from planWith, which match only through the shared id "h". The clock is put back to
 * the same Thursday before each test, and functions called without a day work from it. Weeks run
 * from Monday the 13th to Sunday the 19th, except where a test moves their start.
 */
import { beforeEach, describe, expect, test } from 'vitest';
import { addDays, setClockPrefs } from '#foundation/dates.ts';
import { setClock } from '#kit/clock.ts';
import * as kit from '#kit/plans.ts';
import type { Habit, HabitEntry, HabitMark, HabitRecurrence } from '#plan/document/habit-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { habitPlanText, habitsOfDay, isHabitPlannable } from './habit-day-plan.ts';
import { lastDoneDate, markedLate } from './habit-marks.ts';
import {
  bestStreak,
  easierHabitRule,
  habitGraduation,
  habitMissedTwice,
  habitPeriodProgress,
  habitStreak,
  habitSuccessRatio,
  successText,
} from './habit-progress.ts';
import {
  describeHabitRule,
  doneInPeriod,
  habitDayState,
  habitDueState,
  habitEntryCount,
  habitRule,
  habitStateForCount,
} from './habit-rules.ts';

/**
 * Weekdays are numbered from 0 for Sunday to 6 for Saturday.
 */
const everyDay = [0, 1, 2, 3, 4, 5, 6];
const daily: HabitRecurrence = { kind: 'fixed', days: everyDay };

// A Thursday.
const today = '2026-04-16';

beforeEach(() => setClock(`${today}T12:00:00Z`));

/**
 * Drops whatever rule the kit's habit has, so that a call without a recurrence gives a habit with
 * none at all. That lets a test reach the fallback to timesPerWeek.
 */
function makeHabit(recurrence?: HabitRecurrence, fields: Partial<Habit> = {}): Habit {
  const given = { id: 'h', createdAt: '2026-01-01', timesPerWeek: 0, ...fields };
  const { recurrence: _, ...habit } = kit.makeHabit('Stretch', given);
  return recurrence ? { ...habit, recurrence } : habit;
}

/**
 * The entries belong to habit "h", but no habit is put into the plan itself, so the habit has to
 * be handed over separately. The extra fields go onto every entry alike.
 */
function planWith(marks: Record<string, HabitMark>, fields: Partial<HabitEntry> = {}): PlanDocument {
  const plan = kit.makePlan();
  plan.habitEntries = Object.entries(marks).map(([date, state]) => ({
    habitId: 'h',
    date,
    state,
    ...fields,
  }));
  return plan;
}

/** Marks the last days up to a day, newest first; a blank leaves its day without a mark. */
function marksBack(from: string, states: readonly (HabitMark | '')[]): Record<string, HabitMark> {
  // A blank still uses up its day: ['done', '', 'done'] from the 15th marks the 15th and the 13th.
  return Object.fromEntries(
    states.flatMap((state, index) => (state ? [[addDays(from, -index), state]] : [])),
  );
}

const doneFor = (days: number): HabitMark[] => Array(days).fill('done');

describe('the state of a day', () => {
  const statesOf = (plan: PlanDocument, habit: Habit, days: string[]) =>
    days.map((day) => habitDayState(plan, habit, day));

  test('follows fixed weekdays from the first day on', () => {
    const habit = makeHabit({ kind: 'fixed', days: [1, 3, 5] }, { createdAt: '2026-04-08' });
    const days = ['2026-04-06', '2026-04-10', '2026-04-14', '2026-04-17'];
    // The 6th is a Monday but comes before the habit began, and the 14th is a Tuesday, so both are
    // off. Friday the 10th has passed without a mark and is missed, while the 17th is still to
    // come.
    expect(statesOf(planWith({}), habit, days)).toEqual(['off', 'missed', 'off', 'unknown']);
    const paused = { ...habit, pausedFrom: '2026-04-10', pausedUntil: '2026-04-12' };
    // The last day of a pause is included. It ends on the 12th, so Monday the 13th counts as
    // missed again.
    expect(statesOf(planWith({}), paused, ['2026-04-10', '2026-04-13'])).toEqual(['off', 'missed']);
  });

  test('is covered once a quota has its times, in the week that the person uses', () => {
    const habit = makeHabit({ kind: 'quota', times: 2, per: 'week' });
    const plan = planWith({ '2026-04-13': 'done', '2026-04-14': 'done' });
    // Sunday the 12th belongs to the week before and gains nothing from these marks. The two marks
    // fill this week, so its unmarked days are covered up to the 19th.
    expect(statesOf(plan, habit, ['2026-04-12', '2026-04-13', '2026-04-16', '2026-04-19'])).toEqual([
      'off',
      'done',
      'auto',
      'auto',
    ]);
    // Without its own mark, the 13th would see only one of two times in its week, so it stays due.
    // By the 15th both are in.
    expect(habitDueState(plan, habit, '2026-04-13')).toBe('due');
    expect(habitDueState(plan, habit, '2026-04-15')).toBe('covered');
    // Weeks now begin on Sunday. The 12th joins the week with both marks, and the 19th opens a new
    // one that has none yet.
    setClockPrefs('UTC', null, 0);
    expect(statesOf(plan, habit, ['2026-04-12', '2026-04-19'])).toEqual(['auto', 'unknown']);
  });

  test('rests from the day after it was done until the days have passed', () => {
    const habit = makeHabit({ kind: 'after', everyDays: 3 });
    const plan = planWith({ '2026-04-01': 'done' });
    // Three days after the 1st is the 4th, so the 3rd is the last day of rest.
    expect(['2026-04-01', '2026-04-03', '2026-04-04'].map((day) => habitDueState(plan, habit, day))).toEqual([
      'due',
      'resting',
      'due',
    ]);
    // A due day that goes by without a mark is off, not missed, since this rule names no fixed
    // days. Today is still open.
    expect(statesOf(plan, habit, ['2026-04-05', today])).toEqual(['off', 'unknown']);
  });

  test('counts as kept for a limit until it slips', () => {
    const habit = makeHabit({ kind: 'limit', atMost: 0, per: 'day' });
    const plan = planWith({ '2026-04-14': 'slipped', '2026-04-15': 'skipped' });
    // Today has no mark and already counts as done, because a limit is kept by default. The day
    // before the habit began is off, and tomorrow is not known yet.
    expect(statesOf(plan, habit, ['2025-12-31', '2026-04-14', '2026-04-15', today, '2026-04-17'])).toEqual([
      'off',
      'slipped',
      'skipped',
      'done',
      'unknown',
    ]);
  });
});

// Zero times a week stands for daily, not for never.
test('a habit without a rule is due daily, or so many times a week', () => {
  expect(habitRule(makeHabit())).toEqual(daily);
  expect(habitRule(makeHabit(undefined, { timesPerWeek: 3 }))).toEqual({
    kind: 'quota',
    times: 3,
    per: 'week',
  });
});

test('marks are counted', () => {
  const thrice: HabitRecurrence = { ...daily, timesPerDay: 3 };
  expect([0, 2, 3].map((count) => habitStateForCount(thrice, count))).toEqual(['unknown', 'partial', 'done']);
  // One slip is marked as such even where the limit allows two. Whether the limit still holds is a
  // matter for the period, not for the mark.
  expect(habitStateForCount({ kind: 'limit', atMost: 2, per: 'day' }, 1)).toBe('slipped');

  const plan = planWith(
    { '2026-04-13': 'done', '2026-04-14': 'partial', '2026-04-16': 'done' },
    { markedAt: '2026-04-14T09:00:00.000Z' },
  );
  // The partial day in between doesn't count, which leaves the 13th and the 16th.
  expect(doneInPeriod(plan, makeHabit(thrice))).toBe(2);
  // The search goes back from the given day: the done mark of the 16th lies after it, and the 14th
  // is only partial.
  expect([lastDoneDate(plan, 'h', '2026-04-15'), lastDoneDate(plan, 'h', '2026-04-12')]).toEqual([
    '2026-04-13',
    null,
  ]);
  // All entries were marked on the 14th, which is late for the 13th and in time for the 14th. A
  // day without an entry gives null, not false.
  expect(['2026-04-13', '2026-04-14', '2026-04-15'].map((day) => markedLate(plan, 'h', day))).toEqual([
    true,
    false,
    null,
  ]);
  // Without a stored number, a done day counts as the full times a day of the rule, and a partial
  // one as zero.
  const countsOf = (rule: HabitRecurrence) =>
    ['2026-04-13', '2026-04-14'].map((day) => habitEntryCount(plan, makeHabit(rule), day));
  // A day marked as done in the habit's window has no number.
  expect([countsOf(daily), countsOf(thrice)]).toEqual([
    [1, 0],
    [3, 0],
  ]);
});

// The order in which the days are listed makes no difference to the words. An empty list reads
// "never", and then the times a day are left out.
test.each<[HabitRecurrence, string]>([
  [{ kind: 'fixed', days: [5, 1, 2, 3, 4], timesPerDay: 2 }, 'weekdays, 2× a day'],
  [{ kind: 'fixed', days: [6, 0] }, 'weekends'],
  [{ kind: 'fixed', days: [3, 1] }, 'Mon, Wed'],
  [daily, 'every day'],
  [{ kind: 'fixed', days: [], timesPerDay: 2 }, 'never'],
  [{ kind: 'quota', times: 3, per: 'month', timesPerDay: 2 }, '3× a month, any days, 2× on a day'],
  [{ kind: 'after', everyDays: 1 }, 'the day after each time'],
  [{ kind: 'after', everyDays: 4 }, 'every 4 days after each time'],
  [{ kind: 'limit', atMost: 0, per: 'day' }, 'never'],
  [{ kind: 'limit', atMost: 0, per: 'month' }, 'not at all this month'],
  [{ kind: 'limit', atMost: 2, per: 'week' }, 'at most 2× a week'],
])('%o reads "%s"', (rule, words) => {
  expect(describeHabitRule(rule)).toBe(words);
});

describe('a day’s plan', () => {
  const quota: HabitRecurrence = { kind: 'quota', times: 1, per: 'week' };

  test('holds what the rule, the planned weekdays and the extra days allow', () => {
    const plan = planWith({ '2026-04-14': 'done' });
    const plannable = (habit: Habit, day = today) => isHabitPlannable(plan, habit, day);
    // The day that holds the mark keeps its habit, although that mark fills the quota. Two days
    // later the week is covered, and only an extra day brings the habit back.
    expect(plannable(makeHabit(quota), '2026-04-14')).toBe(true);
    expect(plannable(makeHabit(quota))).toBe(false);
    expect(plannable(makeHabit(quota, { planExtra: [today] }))).toBe(true);
    // The 21st is a Tuesday in a new week, so it is the planned weekday that rules it out, not the
    // quota.
    expect(plannable(makeHabit(quota, { planDays: [1] }), '2026-04-21')).toBe(false);
    expect(plannable(makeHabit(quota, { planDays: [1] }), '2026-04-20')).toBe(true);
    expect(plannable(makeHabit({ kind: 'after', everyDays: 3 }), '2026-04-14')).toBe(true);
    expect(plannable(makeHabit({ kind: 'after', everyDays: 3 }))).toBe(false);
    // The 14th and three days make the 17th, so the 16th above still rests.
    expect(plannable(makeHabit({ kind: 'after', everyDays: 3 }), '2026-04-17')).toBe(true);
    expect(plannable(makeHabit({ kind: 'limit', atMost: 0, per: 'day' }))).toBe(false);
    expect(plannable(makeHabit(daily, { status: 'graduated' }))).toBe(false);
    expect(plannable(makeHabit(daily, { createdAt: '2026-04-17' }))).toBe(false);
  });

  test('puts timed habits first and tells when each is planned', () => {
    const plan = kit.makePlan();
    // The order numbers run against the expected result on purpose: a time of day outranks them,
    // and they decide only among the untimed. "later" is no time, so that habit counts as untimed
    // and gets no text.
    plan.habits = [
      makeHabit(daily, { id: 'second untimed', order: 2 }),
      makeHabit(daily, { id: 'untimed', order: 1, at: 'later' }),
      makeHabit(daily, { id: 'evening', order: 0, at: '18:30' }),
      makeHabit(quota, { id: 'morning', order: 3, at: '07:00', planDays: [4, 1, 4, 9] }),
    ];
    const habits = habitsOfDay(plan);
    expect(habits.map(({ id }) => id)).toEqual(['morning', 'evening', 'untimed', 'second untimed']);
    // The planned weekdays [4, 1, 4, 9] come out sorted, without the repeat and without the 9,
    // which is no weekday.
    expect(habits.map(habitPlanText)).toEqual(['Mon, Thu at 7 AM', 'at 6:30 PM', '', '']);
  });
});

describe('success', () => {
  // A null ratio is passed through, so a case can expect that there is nothing to judge yet.
  const textOf = (marks: Record<string, HabitMark>, habit: Habit) => {
    const success = habitSuccessRatio(planWith(marks), habit);
    return success && successText(success);
  };

  // Days are judged over the 28 up to today, from 20 March on. Marks from 19 March to 15 April
  // therefore give 27 hits, and the open today makes it 27/28, while a skipped today drops out for
  // 27/27. Weeks count only once they are over and if the habit was there for all of them. One
  // skip excuses the week with two of three done, but not the week with only one.
  test.each<[string, HabitRecurrence, string, Record<string, HabitMark>, string | null]>([
    ['daily, today open', daily, '2026-01-01', marksBack('2026-04-15', doneFor(28)), '27/28 days'],
    ['daily, one skipped', daily, '2026-01-01', marksBack(today, ['skipped', ...doneFor(27)]), '27/27 days'],
    [
      'a limit a day',
      { kind: 'limit', atMost: 0, per: 'day' },
      '2026-04-07',
      { [today]: 'slipped' },
      '9/10 days',
    ],
    [
      'a limit a week',
      { kind: 'limit', atMost: 1, per: 'week' },
      '2026-03-30',
      marksBack('2026-04-08', ['slipped', 'slipped']),
      '1/2 weeks',
    ],
    [
      'a quota counts whole weeks only',
      { kind: 'quota', times: 2, per: 'week' },
      '2026-03-30',
      marksBack('2026-04-14', ['done', 'done', '', '', '', 'done', 'done']),
      '1/2 weeks',
    ],
    [
      'a quota begun on a Sunday',
      { kind: 'quota', times: 3, per: 'week' },
      '2026-04-12',
      { '2026-04-12': 'done' },
      null,
    ],
    [
      'a quota with a week of illness, one with a day off, and one with too few days all the same',
      { kind: 'quota', times: 3, per: 'week' },
      '2026-03-16',
      {
        ...marksBack('2026-04-12', Array(7).fill('skipped')),
        ...marksBack('2026-04-05', ['skipped', 'done', 'done']),
        ...marksBack('2026-03-29', ['skipped', 'done']),
        ...marksBack('2026-03-22', doneFor(3)),
      },
      '1/2 weeks',
    ],
    [
      'turns of three days with two weeks of illness',
      { kind: 'after', everyDays: 3 },
      '2026-03-31',
      marksBack(today, ['done', ...Array(14).fill('skipped'), 'done']),
      '1/1 times it came round',
    ],
    ['a quota begun today', { kind: 'quota', times: 2, per: 'week' }, today, { [today]: 'done' }, null],
    [
      'turns of seven days',
      { kind: 'after', everyDays: 7 },
      '2026-03-28',
      marksBack(today, ['done', '', 'done', '', 'done', '', 'done']),
      '3/3 times it came round',
    ],
    [
      'turns of ten days, always on time',
      { kind: 'after', everyDays: 10 },
      '2026-01-01',
      Object.fromEntries(['2026-03-19', '2026-03-29', '2026-04-08'].map((day) => [day, 'done'])),
      '2/2 times it came round',
    ],
    ['too few days for a turn', { kind: 'after', everyDays: 7 }, '2026-04-12', {}, null],
  ])('%s', (_, rule, createdAt, marks, text) => {
    // For turns, each gap between two done days is one turn. Four marks thus give 3/3, even when
    // they come earlier than needed. Skipped days don't lengthen a gap: 15 days with 14 skipped
    // are still on time for a turn of three. The turn after the last mark is left out while it
    // runs.
    expect(textOf(marks, makeHabit(rule, { createdAt }))).toBe(text);
  });

  test('offers to stop tracking after four good weeks and a clean fortnight', () => {
    const offer = (marks: Record<string, HabitMark>, fields: Partial<Habit> = {}) =>
      habitGraduation(planWith(marks), makeHabit(daily, fields));
    // The run ended yesterday, so the open today is enough to hold the offer back.
    expect(offer(marksBack('2026-04-15', doneFor(28)))?.ready).toBe(false);
    expect(offer(marksBack(today, doneFor(28)))).toMatchObject({
      ready: true,
      why: expect.stringMatching(/^28\/28 days over the last four weeks/),
    });
    expect(offer(marksBack(today, doneFor(14)))?.why).toBe('14/28 days. Still worth tracking.');
    // A habit that began ten days ago gets no offer, however many marks it has.
    expect(offer(marksBack(today, doneFor(28)), { createdAt: '2026-04-06' })).toBeNull();
    // From 20 February to today is 55 days, from the 19th it is 56, so a snooze lasts eight weeks.
    expect(offer(marksBack(today, doneFor(28)), { gradSnoozedAt: '2026-02-20' })).toBeNull();
    expect(offer(marksBack(today, doneFor(28)), { gradSnoozedAt: '2026-02-19' })).not.toBeNull();
  });
});

test('a run of days survives skipped and free days, not a missed one', () => {
  const weekdays = makeHabit({ kind: 'fixed', days: [1, 2, 3, 4, 5] });
  const plan = planWith({
    ...marksBack('2026-04-15', ['done', 'skipped', 'done']),
    ...marksBack('2026-04-10', ['done', '', 'done', 'done', 'done', '', '', 'done', 'done']),
  });
  // Counting back from the open today, the 15th, 13th and 10th make 3. The skip on the 14th and
  // the weekend neither add nor break, and the miss on Thursday the 9th ends the run.
  expect(habitStreak(plan, weekdays)).toBe(3);
  // The best run lies before that miss: the 6th to the 8th, then across a weekend the 2nd and 3rd.
  expect(bestStreak(plan, weekdays)).toBe(5);
  // A run that began before the days that are looked at counts as a whole.
  expect(bestStreak(planWith(marksBack(today, doneFor(12))), makeHabit(daily), 7)).toBe(12);
  // The gap yesterday cuts the current streak to 1, while the twelve days before it remain the
  // best run, though they too reach back past the seven days.
  const forgotten = planWith(marksBack(today, ['done', '', ...doneFor(12)]));
  expect([bestStreak(forgotten, makeHabit(daily), 7), habitStreak(forgotten, makeHabit(daily))]).toEqual([
    12, 1,
  ]);
  // Nearly six years of Thursdays, with an even earlier start day, show that the streak isn't cut
  // off at some number of days.
  const thursdays = Array.from({ length: 300 }, (_, week) => [addDays(today, -7 * week), 'done'] as const);
  const weekly = makeHabit({ kind: 'fixed', days: [4] }, { createdAt: '2019-01-01' });
  expect(habitStreak(planWith(Object.fromEntries(thursdays)), weekly)).toBe(300);
  const limit = makeHabit({ kind: 'limit', atMost: 0, per: 'day' }, { createdAt: '2026-04-01' });
  // From the day after the slip, the 6th, up to and including today are 11 days.
  expect(bestStreak(planWith({ '2026-04-05': 'slipped' }), limit)).toBe(11);
});

test('a period tells when its goal is out of reach', () => {
  const quota = makeHabit({ kind: 'quota', times: 4, per: 'week' });
  const plan = planWith({ '2026-04-13': 'done' });
  // On Saturday two days are left, that day included: 1 done and 2 more make 3 of 4. A day
  // earlier, 1 and 3 just reach the goal.
  expect(habitPeriodProgress(plan, quota, '2026-04-18')).toEqual({
    done: 1,
    want: 4,
    daysLeft: 2,
    per: 'week',
    limit: false,
    outOfReach: true,
  });
  expect(habitPeriodProgress(plan, quota, '2026-04-17').outOfReach).toBe(false);
  const limit = makeHabit({ kind: 'limit', atMost: 1, per: 'month' });
  const slips = planWith(marksBack('2026-04-02', ['slipped', 'slipped', 'slipped']));
  // The three slips run back to 31 March, so only two fall in April. A limit is out of reach once
  // it is overrun, however many days are left.
  expect(habitPeriodProgress(slips, limit)).toMatchObject({
    done: 2,
    want: 1,
    limit: true,
    outOfReach: true,
  });
  const begunLate = makeHabit(daily, { createdAt: '2026-04-15' });
  // The habit wants only the five days from the 15th to the 19th, but the mark made before it
  // began still counts as done.
  expect(habitPeriodProgress(plan, begunLate)).toMatchObject({ done: 1, want: 5 });
  const paused = makeHabit(daily, { pausedFrom: '2026-04-13', pausedUntil: '2026-04-17' });
  // The pause leaves the 18th and 19th, and the day done during it adds one to what is wanted.
  expect(habitPeriodProgress(plan, paused)).toMatchObject({ done: 1, want: 3 });
  const rested = { ...quota, pausedFrom: '2026-04-01', pausedUntil: '2026-04-14' };
  // A week that is paused throughout wants nothing, while one paused for only two days keeps its
  // full quota.
  expect(['2026-04-06', today].map((day) => habitPeriodProgress(plan, rested, day).want)).toEqual([0, 4]);
});

describe('missed twice', () => {
  // Today never counts as missed while it is open. For weekdays, "since" is the earlier of the two
  // misses; for a quota it is the day after the second short week. For turns it is the third one
  // after the last time: the 7th and 9 days make the 16th, while 8 days are not enough. A habit
  // never done counts from its first day, 1 January and 90 days.
  test.each<[string, HabitRecurrence, Record<string, HabitMark>, [string, string] | null]>([
    ['daily', daily, {}, ['2026-04-14', 'Missed yesterday and the day before']],
    ['daily, done today', daily, { [today]: 'done' }, null],
    ['daily, one skipped', daily, { '2026-04-14': 'skipped' }, null],
    ['two weekdays', { kind: 'fixed', days: [1, 4] }, {}, ['2026-04-09', 'Missed the last two times']],
    [
      'short for two weeks',
      { kind: 'quota', times: 2, per: 'week' },
      marksBack(today, doneFor(4)),
      ['2026-04-13', 'Short of 2 a week for the last two weeks'],
    ],
    ['short for one week', { kind: 'quota', times: 1, per: 'week' }, { '2026-04-01': 'done' }, null],
    [
      'three turns ago',
      { kind: 'after', everyDays: 3 },
      { '2026-04-07': 'done' },
      ['2026-04-16', 'Last done 9 days ago'],
    ],
    [
      'skipped for two weeks',
      { kind: 'quota', times: 2, per: 'week' },
      marksBack('2026-04-12', Array(14).fill('skipped')),
      null,
    ],
    [
      'skipped since',
      { kind: 'after', everyDays: 3 },
      marksBack(today, [...Array(9).fill('skipped'), 'done']),
      null,
    ],
    ['two turns ago', { kind: 'after', everyDays: 3 }, { '2026-04-08': 'done' }, null],
    ['never', { kind: 'after', everyDays: 30 }, {}, ['2026-04-01', 'Not done yet']],
  ])('%s', (_, rule, marks, expected) => {
    const missed = habitMissedTwice(planWith(marks), makeHabit(rule));
    expect(missed && [missed.since, missed.said]).toEqual(expected);
  });

  test('says nothing about a habit that was paused or has just begun', () => {
    const paused = makeHabit(daily, { pausedFrom: '2026-03-01', pausedUntil: '2026-04-02' });
    // Two weeks without a mark have gone by since the pause, and still nothing is said.
    expect(habitMissedTwice(planWith({}), paused)).toBeNull();
    // Only yesterday can have been missed here, and one miss is not two.
    expect(habitMissedTwice(planWith({}), makeHabit(daily, { createdAt: '2026-04-15' }))).toBeNull();
  });
});

// A weekly quota of one moves on to the month, and where nothing lower is left there is no
// suggestion. Turns grow by half, rounded up: 7 days become 11. The times a day are dropped from
// the easier rule.
test.each<[HabitRecurrence, string | undefined]>([
  [{ ...daily, timesPerDay: 2 }, '3× a week, any days'],
  [{ kind: 'fixed', days: [1, 3, 5] }, '2× a week, any days'],
  [{ kind: 'fixed', days: [1] }, undefined],
  [{ kind: 'quota', times: 3, per: 'month' }, '2× a month, any days'],
  [{ kind: 'quota', times: 1, per: 'week' }, '2× a month, any days'],
  [{ kind: 'quota', times: 1, per: 'month' }, undefined],
  [{ kind: 'after', everyDays: 2 }, 'every 3 days after each time'],
  [{ kind: 'after', everyDays: 7 }, 'every 11 days after each time'],
  [{ kind: 'limit', atMost: 1, per: 'day' }, undefined],
])('an easier rule than %o is "%s"', (rule, label) => {
  expect(easierHabitRule(makeHabit(rule))?.label).toBe(label);
});
