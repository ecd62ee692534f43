import { expect, test } from 'vitest';
import { recordById } from '#foundation/records.ts';

test('a record is found after its array was changed in any way', () => {
  const records = ['a', 'b', 'c', 'd'].map((id) => ({ id }));
  expect(recordById(records, 'c')?.id).toBe('c');
  records.splice(0, 1);
  records.push({ id: 'e' });
  expect(records.map(({ id }) => recordById(records, id)?.id)).toEqual(['b', 'c', 'd', 'e']);
  expect(recordById(records, 'a')).toBeUndefined();
  expect(recordById(records, null)).toBeUndefined();
});
