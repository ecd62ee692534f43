/*
 * Checks how damaged plans, changes and shared records are mended, and that sound ones are left
 * alone. Mending works in place and reports whether it changed anything, so the tests look at both
 * the returned value and the plan itself, and often mend a second time to see that nothing is left
 * to do.
 */
import { expect, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { makeEvent, makeGoal, makeList, makePlan, makeTask } from '#kit/plans.ts';
import { planWithAll } from '#kit/random-operations.ts';
import { localCalendarId } from '#plan/calendar/calendar-sources.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { NewerPlanError, upgradePlan } from '#plan/upgrade/upgrade.ts';
import { areSound, mendPlan } from './plan-fields.ts';
import { soundRecords } from './share-fields.ts';

/**
 * Gives a plan the shape it has after storage: a separate copy, in which fields that were
 * undefined are gone.
 */
const stored = (plan: PlanDocument): PlanDocument => JSON.parse(JSON.stringify(plan));

test('a plan that the application has made is not changed, nor are fields that only a newer build knows', () => {
  setClock('2026-03-04T10:00:00.000Z');
  const plan = Object.assign(stored(planWithAll()), { later: [{ a: 1 }] });
  Object.assign(plan.settings, { later: { a: [null] } });
  for (const task of plan.tasks) Object.assign(task, { later: { a: 1 } });
  // A copy is needed because `mendPlan` works on the plan itself; without one, the plan would be
  // compared with itself.
  const before = structuredClone(plan);
  expect(mendPlan(plan)).toBe(false);
  expect(plan).toEqual(before);
});

/**
 * Lists within lists: nested(3) gives [[[]]]. The 20,000 levels used below are far beyond the 60
 * that `shallow` lets through.
 */
const nested = (levels: number) => JSON.parse('['.repeat(levels) + ']'.repeat(levels));

// Each row has a name, the damaged fields and what they should become. An undefined value in the
// last column means that the field has to be gone.
test.each([
  ['words that are none stay readable', { title: { en: 'Milk' } }, { title: '{"en":"Milk"}' }],
  [
    'numbers and texts are taken for each other',
    { title: 5, estimateMin: '45' },
    { title: '5', estimateMin: 45 },
  ],
  [
    'what is no day and no time goes',
    { scheduledFor: 'soon', doneAt: '2026-99-01' },
    { scheduledFor: null, doneAt: null },
  ],
  [
    'a choice that there is not becomes the usual one',
    { status: 'gone', impact: 7 },
    { status: 'open', impact: undefined },
  ],
  [
    'a rule never comes back at once',
    { repeat: { unit: 'day', n: 0, from: 'completed' } },
    { repeat: { n: 1 } },
  ],
  ['of a list, what is good stays', { tags: ['a', null, {}, 'b'] }, { tags: ['a', 'b'] }],
  [
    'what could not be written down goes',
    { title: nested(20_000), later: nested(20_000) },
    { title: '…', later: undefined },
  ],
])('in a task, %s', (_, damage, mended) => {
  const plan = makePlan({ tasks: [Object.assign(makeTask('Milk'), damage)] });
  expect(mendPlan(plan)).toBe(true);
  const [task] = plan.tasks;
  // The trip through JSON drops the undefined entries, which the loop below checks in a stricter
  // way.
  expect({ ...task }).toMatchObject(JSON.parse(JSON.stringify(mended)));
  // An undefined value would not do: the key itself must have been deleted.
  for (const [name, value] of Object.entries(mended))
    if (value === undefined) expect(task).not.toHaveProperty(name);
  // Mending has to settle in one go. If a mended value were mended again after storage, the plan
  // would count as changed each time it is opened.
  expect(mendPlan(stored(plan))).toBe(false);
});

// Neither 7 nor null is a valid id, so both tasks get one that is computed from the rest of the
// record.
test('records without an id get the same one on every device, and measures keep their kind', () => {
  const measure = { kind: 'state', question: 'How?', start: 1, current: 'x', target: 5 } as never;
  // A function, because upgrading may change the plan it is given; each call builds the same
  // damage afresh.
  const damaged = () =>
    makePlan({
      tasks: [makeTask('Milk', { id: 7 as never }), makeTask('Bread', { id: null as never })],
      lists: [makeList('Shop', { lanes: 3 as never })],
      goals: [makeGoal('Sail', { measure })],
    });
  const [one, other] = [upgradePlan(damaged()), upgradePlan(damaged())];
  expect(one.tasks.map(({ id }) => id)).toEqual(other.tasks.map(({ id }) => id));
  // Equal ids on both sides would also result if all tasks got the same one, so the two tasks must
  // differ from each other as well.
  expect(new Set(one.tasks.map(({ id }) => id)).size).toBe(2);
  // 'x' is no number and becomes 0, but the measure is not replaced by the binary one that a goal
  // without a measure gets.
  expect(one.goals[0]?.measure).toMatchObject({ kind: 'state', current: 0 });
});

test('very long texts of events that were stored from other calendars are cut, and own ones stay whole', () => {
  const title = 'word '.repeat(300_000);
  // The two events differ in their calendar but not in their title of 1,500,000 characters, so
  // only the calendar can explain the different lengths below.
  const events = ['work', localCalendarId].map((sourceId) => makeEvent(title, '2026-03-04', { sourceId }));
  const plan = makePlan({ events });
  expect(mendPlan(plan)).toBe(true);
  expect(plan.events.map((event) => event.title.length)).toEqual([1_000, title.length]);
  // A text that was already cut must not be cut, or counted as mended, once more.
  expect(mendPlan(plan)).toBe(false);
});

test('a plan of a newer version is refused and not changed', () => {
  // The damaged `tasks` would give it away if anything were mended before the version is refused.
  const plan = { ...makePlan(), version: 27, tasks: 5 as never };
  const before = structuredClone(plan);
  expect(() => upgradePlan(plan)).toThrow(NewerPlanError);
  expect(plan).toEqual(before);
});

test('unsound changes from another tab are noticed, and unsound records of shares are mended', () => {
  const plan = makePlan({ tasks: [makeTask('Milk')] });
  // Wraps a task as the change that another tab would send for the record 't-milk'.
  const news = (is: unknown) => ({
    tasks: { kind: 'records' as const, by: 'id' as const, records: [{ id: 't-milk', at: 0, is }] },
  });
  expect(areSound(news(makeTask('Milk')), plan)).toBe(true);
  expect(areSound(news({ ...makeTask('Milk'), tags: 5 }), plan)).toBe(false);
  // Here the whole list is replaced, and the plan already holds the same bad value, so agreeing
  // with the plan does not make a change sound.
  expect(areSound({ tasks: { kind: 'whole', is: 5 } }, { ...plan, tasks: 5 as never })).toBe(false);

  const row = { share_id: 's', record_id: 'r', rev: 1, updated_at: '2026-03-04T10:00:00+00:00' };
  // Of the three rows, just the first comes back: the second lacks most of its fields, and 5 is no
  // record. The title, a list, is kept as its JSON text, and the missing `status` and `note` are
  // filled in.
  const rows = [{ ...row, kind: 'task', data: { title: ['Milk'], comments: 'x' } }, { kind: 'task' }, 5];
  expect(soundRecords(rows)).toMatchObject([{ data: { title: '["Milk"]', status: 'open', note: '' } }]);
});
