import { expect, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { makeGoal, makePillar, makeTask } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import { stillToReview } from '#plan/planning/recap-run.ts';

test('a finished review is remembered with what was decided; an abandoned one leaves no run', () => {
  setClock('2026-03-04T18:00:00.000Z');
  const store = makeStore();
  const recap = store.addRecap(' ', 'daily');
  const run = store.startRecapRun(recap.id);
  store.recordDecision(run.id, 'today', 't-1', 'kept');
  expect(store.lastDailyClose()).toBeNull();
  store.finishRecapRun(run.id, 'Good day');
  store.abandonRecapRun(store.startRecapRun(recap.id).id);

  const at = '2026-03-04T18:00:00.000Z';
  expect(store.data.recapRuns).toMatchObject([
    {
      finishedAt: at,
      note: 'Good day',
      decisions: [{ scope: 'today', objectId: 't-1', action: 'kept', at }],
    },
  ]);
  expect([store.lastDailyClose(), store.data.reviewedAt]).toEqual([at, { 't-1': at }]);
  store.deleteRecap(recap.id);
  store.undo();
  expect(store.data.recaps).toMatchObject([{ name: 'New recap', lastRunAt: at }]);
});

test('what was undone is asked again, then and later, until somebody changes it', () => {
  setClock('2026-01-01T12:00:00Z');
  const store = makeStore({
    goals: [makeGoal('Sail')],
    pillars: [makePillar('Health')],
    projects: [{ id: 'pr-1', name: 'House', status: 'active' } as never],
    tasks: [makeTask('Call', { kind: 'waiting' })],
  });
  const { id } = store.addRecap('Weekly', 'weekly');
  const asked = () =>
    ['goals', 'pillars', 'projects', 'waiting'].flatMap((scope) => {
      const step = { id: scope, scope, enabled: true, staleDays: 21, limit: 9, order: 0 };
      return stillToReview(store.data, store.data.recapRuns[0] ?? store.startRecapRun(id), step);
    });
  const all = ['g-sail', 'p-health', 'pr-1', 't-call'];
  store.updateGoal('g-sail', { title: 'Sail far' });
  setClock('2026-03-01T12:00:00Z');
  expect(asked()).toEqual(all);
  const answers: readonly (() => void)[] = [
    () => store.updateGoal('g-sail', { status: 'achieved' }),
    () => store.setSatisfaction('p-health', 4),
    () => store.updateProject('pr-1', { status: 'done' }),
    () => store.updateTask('t-call', { title: 'Call Ben' }),
    () => store.deleteTask('t-call'),
  ];
  for (const answer of answers) {
    store.batch('Answered', answer);
    expect(asked()).toHaveLength(3);
    store.undo();
    expect(asked()).toEqual(all);
  }
  setClock('2026-03-08T12:00:00Z');
  expect(asked()).toEqual(all);
  // Two steps that are undone one after the other leave the time before both.
  store.batch('First', () => store.updateGoal('g-sail', { title: 'Sail home' }));
  store.batch('Then', () => store.updateGoal('g-sail', { title: 'Sail away' }));
  store.undo();
  expect(asked()).not.toContain('g-sail');
  store.undo();
  expect(asked()).toEqual(all);
  store.updateGoal('g-sail', { title: 'Sail' });
  expect(asked()).not.toContain('g-sail');
  expect(store.data.reviewedAt).toEqual({});
});

test('a review has each section once, in an order without gaps', () => {
  const store = makeStore();
  const { id } = store.addRecap('Weekly', 'weekly', 1);
  const [inbox, week, goals] = ['inbox', 'week', 'goals'].map(
    (scope) => store.addRecapStep(id, scope)?.id ?? '',
  );
  expect(store.addRecapStep(id, 'week')).toBeNull();
  store.moveRecapStep(id, goals ?? '', -1);
  store.moveRecapStep(id, inbox ?? '', -1);
  expect(store.data.recaps[0]?.steps.map(({ scope, order }) => [scope, order])).toEqual([
    ['inbox', 0],
    ['week', 2],
    ['goals', 1],
  ]);
  store.removeRecapStep(id, goals ?? '');
  expect(store.data.recaps[0]?.steps.map((step) => [step.id, step.order])).toEqual([
    [inbox, 0],
    [week, 1],
  ]);
});

test('a week has one plan', () => {
  setClock('2026-03-04T18:00:00.000Z');
  const store = makeStore();
  expect(store.weekPlan()).toBe(store.weekPlan('2026-03-02'));
  store.setCapacity('2026-03-02', -1);
  store.commitWeek('2026-03-02');
  expect(store.data.weekPlans).toEqual([
    { weekStart: '2026-03-02', capacityHours: 0, note: '', committedAt: '2026-03-04T18:00:00.000Z' },
  ]);
});
