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
  const second = saveChanges(first.store, { tab: 'a', number: 2, base: 'a.1', changes: {} });
  const third = { tab: 'a', number: 3, base: 'a.2', changes: {} };
  expect(saveChanges(second.store, third, second.read).answer).toMatchObject({ kind: 'saved' });
  const overwritten = { text: textWith('Silk'), state: second.store?.state };
  expect(saveChanges(overwritten, third, second.read).answer).toMatchObject({ kind: 'moved' });
});
