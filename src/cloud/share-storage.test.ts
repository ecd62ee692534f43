import { expect, test, vi } from 'vitest';
import { emptyShareState, laneSummaries, parseKindRef } from '#plan/sync/share-state.ts';
import { readSharesState, writeSharesState } from './share-storage.ts';

test('what is known of shares is kept on the device, and what cannot be read counts as nothing', () => {
  let kept = '{broken';
  vi.stubGlobal('localStorage', {
    getItem: () => kept,
    setItem: (_key: string, text: string) => {
      kept = text;
    },
  });
  expect(readSharesState()).toBeUndefined();
  writeSharesState(emptyShareState('me'));
  expect(readSharesState()).toEqual(emptyShareState('me'));
});

test('a share tells of the main columns only', () => {
  const lanes = [
    { id: 'a', name: 'A', order: 0, beside: true as const },
    { id: 'b', name: 'B', order: 1, slot: 'band' },
    { id: 'c', name: 'C', order: 2, slot: 'main', done: true as const, rule: 'done' },
  ];
  expect(laneSummaries(lanes)).toEqual([
    { id: 'a', name: 'A', order: 0, done: false },
    { id: 'c', name: 'C', order: 2, done: true, rule: 'done' },
  ]);
  expect(parseKindRef('list:a:b')).toEqual({ kind: 'list', id: 'a:b' });
  expect(parseKindRef('list')).toBeUndefined();
});
