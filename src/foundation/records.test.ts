import { expect, test } from 'vitest';
import { recordById } from '#foundation/records.ts';
import { derived, planChanged } from '#plan/document/derived.ts';
import { emptyPlan } from '#plan/document/empty-plan.ts';

test('a record is found after its array was changed in any way', () => {
  const records = ['a', 'b', 'c', 'd'].map((id) => ({ id }));
  expect(recordById(records, 'c')?.id).toBe('c');
  records.splice(0, 1);
  records.push({ id: 'e' });
  expect(records.map(({ id }) => recordById(records, id)?.id)).toEqual(['b', 'c', 'd', 'e']);
  expect(recordById(records, 'a')).toBeUndefined();
  expect(recordById(records, null)).toBeUndefined();
});

test('what is worked out of a plan is kept only while a store tells of its changes', () => {
  const plan = emptyPlan();
  const days = derived((from) => from.settings.workDays.length);
  expect(days(plan)).toBe(5);
  plan.settings.workDays.push(6);
  expect(days(plan)).toBe(6);

  planChanged(plan);
  expect(days(plan)).toBe(6);
  plan.settings.workDays.push(0);
  expect(days(plan)).toBe(6);
  planChanged(plan);
  expect(days(plan)).toBe(7);
});
