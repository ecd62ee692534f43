/*
 * Checks which records a run of a recap still asks about, and which run counts as going on. The
 * tests share one plan and build runs and steps with small helpers, overriding only what matters
 * to them. What is asked depends on the time, so the clock is set before each call of
 * stillToReview.
 */
import { expect, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { makeGoal, makeHabit, makeList, makePillar, makePlan, makeTask } from '#kit/plans.ts';
import type { Recap, RecapRun, RecapStep } from '#plan/document/review-types.ts';
import { recapGoingOn, stillToReview, weekRecord } from './recap-run.ts';

const today = '2026-03-04';
/**
 * The decisions are all made at 09:01 on the shared day, under one scope. The scope matters: a
 * decision takes its record out of other sections too, but uses up only the limit of its own.
 */
const run = (decided: string[] = [], scope = 'inbox'): RecapRun => ({
  id: 'rr-1',
  recapId: 'rc-1',
  startedAt: `${today}T09:00:00Z`,
  finishedAt: null,
  decisions: decided.map((objectId) => ({
    scope,
    objectId,
    action: 'Left as it is',
    at: `${today}T09:01:00Z`,
  })),
  note: '',
});
const step = (scope: string, fields: Partial<RecapStep> = {}): RecapStep => ({
  ...{ id: `rs-${scope}`, scope, enabled: true, staleDays: null, limit: 10, order: 0 },
  ...fields,
});

/**
 * Planned and Wait are created today, which keeps them out of the stalled section. Rests has its
 * review switched off, so no section may ask about it.
 */
const plan = makePlan({
  lists: [makeList('Inbox', { isInbox: true }), makeList('Home')],
  pillars: [makePillar('Health')],
  goals: [makeGoal('Run'), makeGoal('Sail', { status: 'dormant' })],
  habits: [makeHabit('Read'), makeHabit('Floss', { status: 'graduated' })],
  tasks: [
    makeTask('a'),
    makeTask('b'),
    makeTask('c'),
    makeTask('Rests', { reviewOff: true }),
    makeTask('Planned', { listId: 'l-home', scheduledFor: today, createdAt: `${today}T08:00:00Z` }),
    makeTask('Wait', { listId: 'l-home', kind: 'waiting', createdAt: `${today}T08:00:00Z` }),
    makeTask('Gone', { status: 'released' }),
  ],
});

test.each([
  ['inbox', ['t-a', 't-b', 't-c']],
  ['today', ['t-planned']],
  ['stalled', ['t-a', 't-b', 't-c']],
  ['waiting', ['t-wait']],
  ['week', [weekRecord('2026-03-02')]],
  ['habits', ['hb-read']],
  ['goals', ['g-run']],
  ['pillars', ['p-health']],
  ['released', ['t-gone']],
  ['nothing known', []],
])('the section %s asks about what belongs to it', (scope, ids) => {
  setClock(`${today}T10:00:00Z`);
  expect(stillToReview(plan, run(), step(scope))).toEqual(ids);
});

test('at the end of a week, the week ahead is the next one', () => {
  setClock('2026-03-08T10:00:00Z');
  // 8 March 2026 is a Sunday, so the week to plan begins on the Monday after it, not on 2 March.
  expect(stillToReview(plan, run(), step('week'))).toEqual([weekRecord('2026-03-09')]);
});

test('a section keeps to its limit, asks about nothing twice, and skips what was looked at recently', () => {
  setClock(`${today}T10:00:00Z`);
  const few = step('inbox', { limit: 2 });
  expect(stillToReview(plan, run(), few)).toEqual(['t-a', 't-b']);
  // One decision leaves room for one more under the limit of 2, so t-c isn't asked about although
  // it is undecided.
  expect(stillToReview(plan, run(['t-a']), few)).toEqual(['t-b']);
  expect(stillToReview(plan, run(['t-a', 't-c']), few)).toEqual([]);
  // The decision was made in another section, so t-a is left out but the limit of 2 is still
  // whole.
  expect(stillToReview(plan, run(['t-a'], 'stalled'), few)).toEqual(['t-b', 't-c']);
  // On 4 March, t-a was looked at 6 days ago and t-b exactly 7. With staleDays at 7 only t-a is
  // too recent.
  const reviewed = { ...plan, reviewedAt: { 't-a': '2026-02-26T10:00:00Z', 't-b': '2026-02-25T10:00:00Z' } };
  expect(stillToReview(reviewed, run(), step('inbox', { staleDays: 7 }))).toEqual(['t-b', 't-c']);
});

test('a run that goes on for days asks anew about each day, which begins at four in the morning', () => {
  const planned = makeTask('Late', { listId: 'l-home', scheduledFor: '2026-03-05' });
  const days = { ...plan, tasks: [...plan.tasks, planned] };
  // Only the times of the decisions count here, not startedAt. Both were made at 09:01 on 4 March,
  // so they belong to that day until 03:59 on the 5th.
  const left = { ...run(['t-planned', 't-late'], 'today'), startedAt: `${today}T18:00:00Z` };
  const few = step('today', { limit: 1 });
  const asked = ['2026-03-04T20:00', '2026-03-05T03:59', '2026-03-05T04:00', '2026-03-05T20:00'].map((at) => {
    setClock(`${at}:00Z`);
    return stillToReview(days, left, few);
  });
  // From 04:00 the day to close is 5 March, so the earlier decisions no longer count and t-late is
  // asked about again.
  expect(asked).toEqual([[], [], ['t-late'], ['t-late']]);
  // Other sections ask about nothing twice.
  expect(stillToReview(days, left, step('stalled', { limit: 9 }))).not.toContain('t-planned');
});

test('a run that was left half done asks anew when its recap has come due again, but not twice on one day', () => {
  const recap = { id: 'rc-1', name: 'Recap', enabled: true, steps: [], lastRunAt: null, order: 0 };
  const weekly: Recap = { ...recap, cadence: 'weekly', anchor: 0 };
  const daily: Recap = { ...recap, cadence: 'daily', anchor: null, hourOfDay: 18 };
  // The weekly recap comes due on Sunday at 00:00, and 1 and 8 March are Sundays. In the third
  // case it comes due between the answer and now, but both moments belong to 7 March because a day
  // ends at four. In the last case the daily recap comes due at 18:00, after the answer at 17:30,
  // yet on the same day.
  const cases: [Recap, answeredAt: string, now: string, isAskedAgain: boolean][] = [
    [weekly, '2026-03-01T16:00', '2026-03-07T20:00', false],
    [weekly, '2026-03-01T16:00', '2026-03-08T09:00', true],
    [weekly, '2026-03-07T23:50', '2026-03-08T00:10', false],
    [daily, '2026-03-02T18:30', '2026-03-03T10:00', false],
    [daily, '2026-03-02T18:30', '2026-03-03T18:30', true],
    [daily, '2026-03-02T17:30', '2026-03-02T22:30', false],
  ];
  const asked = cases.map(([each, answeredAt, now]) => {
    setClock(`${now}:00Z`);
    const decisions = [{ scope: 'inbox', objectId: 't-a', action: 'Left as it is', at: `${answeredAt}:00Z` }];
    const left = { ...run(), decisions };
    // With a limit of 1, a decision that counts uses up the whole section. Anything left to ask
    // therefore means that the decision has lapsed.
    return stillToReview({ ...plan, recaps: [each] }, left, step('inbox', { limit: 1 })).length > 0;
  });
  expect(asked).toEqual(cases.map(([, , , isAskedAgain]) => isAskedAgain));
});

test('the run that goes on is the one begun last whose recap still exists', () => {
  const recap = { id: 'rc-1', name: 'Daily close', cadence: 'daily', anchor: null, enabled: true } as const;
  const recaps = [{ ...recap, steps: [], lastRunAt: null, order: 0 }];
  const finished = { ...run(), id: 'rr-0', finishedAt: `${today}T09:30:00Z` };
  const orphan = { ...run(), id: 'rr-2', recapId: 'rc-gone' };
  // The orphan comes first in the list, but its recap is not in the plan, so the search passes
  // over it and the finished run.
  expect(recapGoingOn(makePlan({ recaps, recapRuns: [orphan, finished, run()] }))?.run.id).toBe('rr-1');
  expect(recapGoingOn(makePlan({ recaps, recapRuns: [orphan, finished] }))).toBeUndefined();
});
