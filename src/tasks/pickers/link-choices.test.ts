import { expect, test, vi } from 'vitest';
import { makeList, makeNote, makePlan } from '#kit/plans.ts';
import { noteLinkChoices } from './link-choices.ts';

test.each([
  ['today', ['Open']],
  ['list?q=l-secret', ['Open', 'On the list']],
  ['notepad?q=np-diary', ['Open', 'In the diary']],
  ['notes?q=nb%3Anp-diary', ['Open', 'In the diary']],
])('on %s, only the notes that it may show are offered for links', (address, offered) => {
  vi.stubGlobal('location', { hash: `#${address}` });
  const plan = makePlan({
    lists: [makeList('Secret', { secluded: true })],
    notepads: [{ id: 'np-diary', name: 'Diary', sections: [], order: 0, secluded: true }] as never,
    notes: [
      makeNote('Open'),
      makeNote('On the list', { attachedToType: 'list', attachedToId: 'l-secret' }),
      makeNote('In the diary', { notebookId: 'np-diary' }),
    ],
  });
  expect(noteLinkChoices(plan, new Set()).options.map(({ label }) => label)).toEqual(offered);
});
