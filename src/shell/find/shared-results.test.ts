import { expect, onTestFinished, test } from 'vitest';
import { setShareEngine } from '#cloud/sharing/current-share-engine.ts';
import type { ShareEngine } from '#cloud/sharing/share-engine.ts';
import { makeStore } from '#kit/stores.ts';
import { findAnything } from '#plan/search/search.ts';
import { sharedCandidates } from './shared-results.ts';

test('shared pages are read once for all letters, and again after somebody has changed them', () => {
  const pageWith = (body: string) => ({
    ...{ share_id: 's', record_id: 'r', kind: 'note' },
    data: { title: 'Songs', body },
  });
  let page = pageWith('Blue moon');
  const share = { id: 's', name: 'Band', owner_id: 'ben', board_kind: 'notebook' };
  setShareEngine({ incoming: () => [share], recordsOf: () => [page] } as unknown as ShareEngine);
  onTestFinished(() => setShareEngine(undefined));
  const store = makeStore();
  const found = (text: string) => findAnything(store.data, text, 9, { also: sharedCandidates(store) }).count;
  expect([found('blue moon'), found('red river')]).toEqual([1, 0]);
  expect(sharedCandidates(store)[1]).toBe(sharedCandidates(store)[1]);
  page = pageWith('Red river');
  expect([found('blue moon'), found('red river')]).toEqual([0, 1]);
});
