import { expect, test } from 'vitest';
import { makePlan, makeTask } from '#kit/plans.ts';
import { saveChanges, saveWhole } from './stored-plan.ts';

const textWith = (title: string) => JSON.stringify(makePlan({ tasks: [makeTask('First', { title })] }));

test('a text that an older build has stored is noticed, although it is as long as the one before', () => {
  const first = saveWhole(
    undefined,
    { tab: 'a', number: 1, base: undefined, changes: undefined },
    textWith('Milk'),
  );
  const next = { tab: 'a', number: 2, base: 'a.1', changes: {} };
  expect(saveChanges(first.store, next).answer).toMatchObject({ kind: 'saved' });
  const text = textWith('Bread');
  expect(text).toHaveLength(first.store?.text.length ?? 0);
  expect(saveChanges({ text, state: first.store?.state }, next).answer).toMatchObject({ kind: 'moved' });
});
