import { expect, test } from 'vitest';
import { planEvents } from '#plan/calendar/calendar-events.ts';
import { listBoards } from '#plan/lists/board-reads.ts';
import { captureList, ensureInbox } from '#plan/lists/inbox.ts';
import { openTasks } from '#plan/tasks/task-queries.ts';
import { emptyPlan, planIsEmpty } from './empty-plan.ts';
import { migrationId, parseSeriesCopyId, seriesCopyId, stableId } from './ids.ts';
import type { PlanDocument } from './plan-document.ts';

test('the same source text gives the same id on every device', () => {
  expect(stableId('t', 'next:t-abc')).toBe(stableId('t', 'next:t-abc'));
  expect(stableId('t', 'next:t-abc')).not.toBe(stableId('t', 'next:t-abd'));
  expect(stableId('t', '')).toBe(`t-${(2166136261).toString(36)}${(16777619).toString(36)}`);
  expect(migrationId('l')).not.toBe(migrationId('l'));
});

test('the id of a copy tells its series and day', () => {
  const id = seriesCopyId('lser-a_b', '2026-03-01');
  expect(id).toBe('lser-a_b_20260301');
  expect(parseSeriesCopyId(id)).toEqual({ seriesId: 'lser-a_b', day: '2026-03-01' });
  expect(parseSeriesCopyId('lser-a_2026030')).toBeUndefined();
  expect(parseSeriesCopyId('_20260301')).toBeUndefined();
});

test('an empty plan has only what the upgrade begins with, and can be read as it is', () => {
  const plan = emptyPlan();
  expect(Object.keys(plan).join(' ')).toBe(
    'version settings pillars goals tasks habits habitMarks notes weekPlans',
  );
  const read = plan as PlanDocument;
  expect([listBoards(read), openTasks(read), planEvents(read), captureList(read)]).toEqual([
    [],
    [],
    [],
    undefined,
  ]);
  expect(ensureInbox(read)).toBe(plan.lists?.[0]);
});

test('a plan that holds only what every new plan starts with counts as empty', () => {
  const plan = emptyPlan();
  plan.notes.push({ id: 'pg-week-notes', title: 'Week’s Notes', body: '', createdAt: '' });
  expect(planIsEmpty(plan)).toBe(true);
  plan.notes.push({ id: 'pg-today-notes', title: 'Today', body: 'Call the plumber', createdAt: '' });
  expect(planIsEmpty(plan)).toBe(false);
});
