import { expect, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { makeStore } from '#kit/stores.ts';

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
